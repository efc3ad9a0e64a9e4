import { Button, Message } from '../../ui/index.ts';

/** Stands above the fields while the draft can't be read. What has been made stays usable. */
export function BlockedMessage({ text, onRead }: { text: string; onRead: () => void }) {
  return (
    <Message
      tone="danger"
      action={
        <Button size="xs" onClick={onRead}>
          重新读取
        </Button>
      }
    >
      {text || '工作区草稿无法读取，请保留本地数据并联系支持'}
    </Message>
  );
}
