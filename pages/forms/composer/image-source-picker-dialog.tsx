import { FolderOpen, Monitor } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { desktopBridge } from '../../core/base/desktop.ts';
import { errorMessage } from '../../core/base/error-message.ts';
import { Dialog, Icon, Message } from '../../ui/index.ts';
import type { LibraryAsset } from '../assets/library-asset.ts';
import { libraryAssetAsFile, listLibraryAssets } from '../assets/library-bridge.ts';
import s from './image-source-picker-dialog.module.css';
import { LibraryImages } from './library-images.tsx';

type ImageSourcePickerDialogProps = {
  /** In lower case. */
  acceptedTypes: ReadonlySet<string>;
  /** Opens the file dialog of the computer. */
  onComputer: () => void;
  onFile: (file: File) => void;
  onClose: () => void;
};

/** Asks where the next image comes from. One of the asset library comes as a file, like any other. */
export function ImageSourcePickerDialog({ acceptedTypes, onComputer, onFile, onClose }: ImageSourcePickerDialogProps) {
  const [view, setView] = useState<'source' | 'library'>('source');
  const [images, setImages] = useState<LibraryAsset[]>([]);
  const [loading, setLoading] = useState(false);
  const [readingId, setReadingId] = useState<string>();
  const [error, setError] = useState('');
  const isOpen = useRef(false);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);

  /** What comes after the dialog has closed is nobody's. */
  async function attempt(work: () => Promise<() => void>, fallback: string) {
    setError('');
    try {
      const apply = await work();
      if (isOpen.current) apply();
    } catch (failure) {
      if (isOpen.current) setError(errorMessage(failure, fallback));
    }
  }

  async function openLibrary() {
    if (loading || readingId) return;
    setView('library');
    setLoading(true);
    await attempt(async () => {
      const bridge = desktopBridge();
      if (!bridge?.listLocalAssets || !bridge.readLocalAssetFile) throw new Error('当前环境无法读取本地资产库');
      const { items } = await listLibraryAssets({ kind: 'image' });
      return () => setImages(items.filter(({ id, kind }) => id && kind === 'image'));
    }, '读取本地资产库失败');
    setLoading(false);
  }

  async function choose(image: LibraryAsset) {
    if (loading || readingId) return;
    setReadingId(image.id);
    await attempt(async () => {
      const file = await libraryAssetAsFile(image);
      if (!acceptedTypes.has(file.type.toLowerCase())) throw new Error('该图片格式不受支持');
      return () => {
        onFile(file);
        onClose();
      };
    }, '读取本地图片失败');
    setReadingId(undefined);
  }

  function back() {
    setView('source');
    setError('');
  }

  function takeFromComputer() {
    onComputer();
    onClose();
  }

  return (
    <Dialog
      label="选择图片来源"
      title={view === 'source' ? '选择图片来源' : '本地资产库'}
      note="图片先在本地预览，点击生成后才会上传。"
      closeLabel="关闭图片来源"
      size="l"
      light
      onClose={onClose}
    >
      {view === 'source' ? (
        <div className={s.sources}>
          <button type="button" onClick={takeFromComputer}>
            <Icon of={Monitor} size={20} />
            <b>从电脑上传</b>
            <span className="hint">选择电脑中的图片</span>
          </button>
          <button type="button" onClick={openLibrary}>
            <Icon of={FolderOpen} size={20} />
            <b>从本地资产库选择</b>
            <span className="hint">复用已保存的图片</span>
          </button>
        </div>
      ) : (
        <LibraryImages images={images} loading={loading} readingId={readingId} onChoose={choose} onBack={back} />
      )}
      {error && <Message tone="danger">{error}</Message>}
    </Dialog>
  );
}
