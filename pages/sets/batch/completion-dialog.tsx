/*
 * Draws the closing message of a batch with the folder of its results; the button and the dialog
 * itself close through one handler.
 */
import { Button, Dialog, Facts, Path } from '../../ui/index.ts';

/**
 * outputDir may be empty: a sentence about the task's own setting then replaces the path.
 */
type BatchCompletionDialogProps = { message: string; outputDir: string; onClose: () => void };

/** Tells that a batch has ended, and where its results lie. */
export function BatchCompletionDialog({ message, outputDir, onClose }: BatchCompletionDialogProps) {
  return (
    <Dialog
      title="批量任务完成"
      unsaved={false}
      closeLabel="关闭完成提示"
      unasked
      onClose={onClose}
      actions={
        <Button kind="primary" onClick={onClose}>
          知道了
        </Button>
      }
    >
      <p>{message}</p>
      <Facts
        stacked
        items={[{ label: '保存路径', value: outputDir ? <Path>{outputDir}</Path> : '已按任务设置保存' }]}
      />
    </Dialog>
  );
}
