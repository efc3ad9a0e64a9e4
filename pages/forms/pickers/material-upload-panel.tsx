/*
 * Lays out the upload cards of a page from a table of panels. The page name picks the panel, each
 * slot becomes one card, and its role links the card to the parent's files: it selects the list to
 * show and goes back with each change. The panel keeps no state.
 */
import { SectionHead } from '../../ui/index.ts';
import { ImageFilePickerCard } from '../images/image-file-picker-card.tsx';
import s from './material-upload-panel.module.css';

type MaterialRole = 'reference' | 'product' | 'scene' | 'model';

/**
 * Every role needs a list, even one the current panel has no slot for.
 */
type MaterialUploads = Record<MaterialRole, File[]>;

interface MaterialPanel {
  title: string;
  /**
   * A role may occur once per panel, since it is the key of its card. With single, the panel
   * itself cuts a choice to its first file, which matters for 买家秀参考图: 参考 in that title makes the
   * card accept several.
   */
  slots: { title: string; note: string; role: MaterialRole; wide?: boolean; required?: boolean; single?: boolean }[];
  hint?: string;
}

const generalPanel: MaterialPanel = {
  title: '上传素材',
  slots: [
    { title: '商品图', note: '必填', required: true, role: 'product' },
    { title: '场景图', note: '选填', role: 'scene' },
    { title: '模特图', note: '选填', role: 'model' },
  ],
};

/**
 * Partial makes a lookup possibly undefined, so the fallback below is type-checked.
 */
const panels: Partial<Record<string, MaterialPanel>> = {
  video: {
    title: '参考素材',
    slots: [{ title: '参考图', note: '可多选', required: true, wide: true, role: 'reference' }],
    hint: '视频生成只使用参考图链路，支持一次选择多张图片。',
  },
  buyer_show: {
    title: '上传素材',
    slots: [
      { title: '买家秀参考图', note: '选填', role: 'reference', single: true },
      { title: '商品图', note: '必填', required: true, role: 'product', single: true },
    ],
    hint: '参考图用于判断姿势、场景、光线和拍摄角度；商品图用于保持商品外观和关键细节。',
  },
};

type MaterialUploadPanelProps = {
  page: string;
  uploads: MaterialUploads;
  onFilesChange: (role: MaterialRole, files: File[]) => void;
};

/** The materials that a page needs, each kind in a place of its own. */
export function MaterialUploadPanel({ page, uploads, onFilesChange }: MaterialUploadPanelProps) {
  // A page without an entry, such as product, gets the general panel with its three slots.
  const { title, slots, hint } = panels[page] ?? generalPanel;
  return (
    <section className={s.panel}>
      <SectionHead title={title} />
      <div className={s.slots}>
        {slots.map(({ role, single, ...slot }) => (
          <ImageFilePickerCard
            key={role}
            {...slot}
            files={uploads[role]}
            onFilesSelected={(files) => onFilesChange(role, single ? files.slice(0, 1) : files)}
          />
        ))}
      </div>
      {hint && <p className="hint">{hint}</p>}
    </section>
  );
}
