import { type ContextMenuParams, Menu } from 'electron';

/** Electron has no menu of its own. The page keeps all others to itself. */
export function openFieldMenu({ isEditable, editFlags }: ContextMenuParams): void {
  if (!isEditable) return;
  const { canCut, canCopy, canPaste, canSelectAll } = editFlags;
  Menu.buildFromTemplate([
    { role: 'cut', label: '剪切', enabled: canCut },
    { role: 'copy', label: '复制', enabled: canCopy },
    { role: 'paste', label: '粘贴', enabled: canPaste },
    { type: 'separator' },
    { role: 'selectAll', label: '全选', enabled: canSelectAll },
  ]).popup();
}
