/*
 * Lets the seller choose between the computer's file chooser and the local library, and hands over
 * what was picked. Opening the library lists its entries through the desktop bridge and keeps
 * those that match the accepted types. A single choice is taken at once; with multiple, choices
 * are ticked and taken together by the button. They go out as entries when onAssets is given,
 * otherwise each is read into a file first. Both kinds of waiting work run through attempt, which
 * shows failures in the dialog.
 */
import { FolderOpen, Monitor } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { desktopBridge } from '../../core/base/desktop.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { Button, Dialog, Icon, Message, useLeaveDialog } from '../../ui/index.ts';
import { isAccepted, isOfAcceptedKind, materialWord, mayBeAccepted } from './accepted-material.ts';
import type { LibraryAsset } from './library-asset.ts';
import { libraryAssetAsFile, listLibraryAssets } from './library-bridge.ts';
import { LibraryChoice } from './library-choice.tsx';
import s from './material-source-dialog.module.css';
import { useTickedAssets } from './use-ticked-assets.ts';

export type MaterialSourceDialogProps = {
  /** As a file chooser takes it: "image/png,video/mp4,.m4v". */
  accept: string;
  multiple?: boolean;
  /** The library shows all pictures, films or sounds, also those of other types, and says that they don't fit. */
  listsAll?: boolean;
  /** What becomes of the files, under the title. */
  uploadHint?: string;
  /** Opens the file chooser of the computer. */
  onComputer: () => void;
  /** Why so many entries of the library can't be taken; '' when they can. Whoever reads it keeps his ticks. */
  refusalOf?: (count: number) => string;
  /** Entries of the library come as files, like any other. */
  onFiles: (files: File[]) => void;
  /** In place of files, the entries themselves. */
  onAssets?: (assets: LibraryAsset[]) => void;
  onClose: () => void;
};

/** Asks where the next pictures, videos or sounds come from. */
export function MaterialSourceDialog(props: MaterialSourceDialogProps) {
  const { accept, multiple, listsAll, uploadHint, onComputer, refusalOf, onFiles, onAssets, onClose } = props;
  const [view, setView] = useState<'source' | 'library'>('source');
  const [assets, setAssets] = useState<LibraryAsset[]>([]);
  const [loading, setLoading] = useState(false);
  const [readingId, setReadingId] = useState<string>();
  const [error, setError] = useState('');
  // A ref rather than state, since work that began in an earlier render must see the present value
  // when it ends.
  const isOpen = useRef(false);
  const word = materialWord(accept);
  const { ticked, unsaved, toggle } = useTickedAssets(assets, word);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);

  /** What comes after the dialog has closed is nobody's. */
  async function attempt(work: () => Promise<() => void>, fallback: string) {
    // The work does the waiting and returns a function that applies its result. That one runs only
    // while the dialog is mounted, so a late reply calls neither onFiles nor onClose.
    setError('');
    try {
      const apply = await work();
      if (isOpen.current) apply();
    } catch (failure) {
      if (isOpen.current) setError(messageForSeller(failure, fallback));
    }
  }

  async function openLibrary() {
    // Listing and reading exclude each other; a second click meanwhile does nothing.
    if (loading || readingId) return;
    setView('library');
    setLoading(true);
    await attempt(async () => {
      const bridge = desktopBridge();
      if (!bridge?.listLocalAssets || !bridge.readLocalAssetFile) throw new Refusal('当前环境无法读取本地资产库');
      const { items } = await listLibraryAssets();
      const isListed = listsAll ? isOfAcceptedKind : mayBeAccepted;
      // The old entries stay until the new ones replace them in one step, so ticks, which count
      // only for listed entries, survive a second opening.
      return () => setAssets(items.filter((asset) => isListed(accept, asset)));
    }, '读取本地资产库失败');
    setLoading(false);
  }

  async function take(taken: readonly LibraryAsset[]) {
    if (loading || readingId) return;
    // Checked before anything is read or handed over. A refusal leaves the dialog open with its
    // ticks.
    const refusal = refusalOf?.(taken.length) ?? '';
    setError(refusal);
    if (refusal) return;
    if (onAssets) {
      onAssets([...taken]);
      onClose();
      return;
    }
    // All or nothing: files are read one after another, and if the third of four fails or has a
    // wrong type, onFiles isn't called for the first two either.
    await attempt(async () => {
      const files: File[] = [];
      for (const asset of taken) {
        setReadingId(asset.id);
        const file = await libraryAssetAsFile(asset);
        // The entry was filtered by what the library says of it; here the file that was really
        // read is checked.
        if (!isAccepted(accept, file)) throw new Refusal(`该${word}格式不受支持`);
        files.push(file);
      }
      return () => {
        onFiles(files);
        onClose();
      };
    }, `读取本地${word}失败`);
    // Also reached after a failure, as attempt catches it; otherwise the guards above would block
    // every further try.
    setReadingId(undefined);
  }

  function choose(asset: LibraryAsset) {
    if (!multiple) return void take([asset]);
    toggle(asset);
    // The refusal stays until as many are ticked as fit.
    const count = ticked.length + (ticked.includes(asset) ? -1 : 1);
    // The count is worked out by hand because ticked still holds the list from before the toggle:
    // with three ticked, unticking one gives 2. Any other error on show is replaced as well.
    if (error) setError(refusalOf?.(count) ?? '');
  }

  function back() {
    // Only the view and the message are reset; entries and ticks stay for the next opening.
    setView('source');
    setError('');
  }

  return (
    <Dialog
      label={`选择${word}来源`}
      title={view === 'source' ? `选择${word}来源` : '本地资产库'}
      note={uploadHint}
      closeLabel={`关闭${word}来源`}
      unsaved={unsaved}
      size="l"
      light
      onClose={onClose}
      actions={
        multiple &&
        view === 'library' && (
          <Button
            kind="primary"
            disabled={loading || ticked.length === 0}
            busy={readingId && '读取中'}
            onClick={() => take(ticked)}
          >
            {ticked.length > 0 ? `添加 ${ticked.length} 个` : '添加'}
          </Button>
        )
      }
    >
      {view === 'source' ? (
        <Sources word={word} onComputer={onComputer} onLibrary={openLibrary} />
      ) : (
        <LibraryChoice
          word={word}
          assets={assets}
          loading={loading}
          readingId={readingId}
          {...(multiple && { chosenIds: ticked.map(({ id }) => id) })}
          onChoose={choose}
          onBack={back}
        />
      )}
      {error && <Message tone="danger">{error}</Message>}
    </Dialog>
  );
}

type SourcesProps = { word: string; onComputer: () => void; onLibrary: () => void };

function Sources({ word, onComputer, onLibrary }: SourcesProps) {
  // Leaving through the dialog lets it ask about unsaved ticks before onComputer runs.
  const leave = useLeaveDialog();
  return (
    <div className={s.sources}>
      <button type="button" onClick={() => leave(onComputer)}>
        <Icon of={Monitor} size={20} />
        <b>从电脑上传</b>
        <span className="hint">{`选择电脑中的${word}`}</span>
      </button>
      <button type="button" onClick={onLibrary}>
        <Icon of={FolderOpen} size={20} />
        <b>从本地资产库选择</b>
        <span className="hint">{`复用已保存的${word}`}</span>
      </button>
    </div>
  );
}
