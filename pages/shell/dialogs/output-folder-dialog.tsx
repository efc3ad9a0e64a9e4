/*
 * Lets the seller accept or replace the folder for results. It starts from the remembered root or
 * the fallback, and asks the host when both are empty. The field, the primary button and closing
 * share this one value, and all ways out go through confirm.
 */
import { useEffect, useRef, useState } from 'react';
import { desktopBridge } from '../../core/base/desktop.ts';
import {
  fallbackOutputRoot,
  markDefaultOutputRootPrompted,
  rememberDefaultOutputRoot,
  rememberedDefaultOutputRoot,
} from '../../core/tasks/output-folders.ts';
import { Button, Dialog, TextField } from '../../ui/index.ts';

/** Asks once per installation where results are saved. Closing it takes the folder that it proposes. */
export function DefaultOutputSetupDialog({ onClose }: { onClose: () => void }) {
  const [folder, setFolder] = useState(() => rememberedDefaultOutputRoot() || fallbackOutputRoot);
  const [note, setNote] = useState('正在读取系统目录…');
  const [isOpening, setIsOpening] = useState(false);
  const useFolder = useRef<HTMLButtonElement>(null);

  useEffect(() => {
    // Enter takes the proposal.
    if (folder) useFolder.current?.focus();
  }, [folder]);

  useEffect(() => {
    // With a folder at hand the host isn't asked.
    if (folder) return;
    proposedFolder().then((proposal) => {
      // The proposal fills an empty folder and doesn't replace one that was set meanwhile.
      if (proposal) setFolder((chosen) => chosen || proposal);
      else setNote('无法读取默认目录，请选择保存路径。');
    });
  }, [folder]);

  function confirm(chosen: string) {
    // First of all, so that a full store can't keep it open.
    onClose();
    // Without a folder nothing is remembered and the question isn't marked as asked either.
    if (!chosen) return;
    rememberDefaultOutputRoot(chosen);
    markDefaultOutputRootPrompted();
  }

  async function choose() {
    setIsOpening(true);
    // A host that can't choose, a failed call and a choice that was given up all end in an empty
    // result, and the dialog stays open.
    const chosen = await desktopBridge()
      ?.selectDirectory?.(folder)
      .catch(() => '');
    setIsOpening(false);
    if (chosen) confirm(chosen);
  }

  return (
    <Dialog
      title="设置默认保存路径"
      unsaved={false}
      size="s"
      unasked
      onClose={() => confirm(folder)}
      actions={
        <>
          <Button busy={isOpening && '正在打开'} onClick={choose}>
            选择保存路径
          </Button>
          <Button paid ref={useFolder} kind="primary" disabled={!folder || isOpening} onClick={() => confirm(folder)}>
            使用当前路径
          </Button>
        </>
      }
    >
      <p className="muted">
        生成完成后会自动保存到默认路径，避免忘记点击保存。不同工作区会自动按国内/跨境和功能分类建文件夹。
      </p>
      <TextField label="当前默认路径" readOnly value={folder || note} title={folder} onChange={() => {}} />
    </Dialog>
  );
}

async function proposedFolder(): Promise<string> {
  try {
    // A missing host or method gives an empty text, as a failure does, so the caller needs a
    // single check.
    return (await desktopBridge()?.getDefaultOutputRoot?.()) ?? '';
  } catch {
    return '';
  }
}
