/*
 * Lets the seller pick scene and model pictures for detail pages, either once for all products or
 * for each product alone. The match mode chooses between the two panels, and both end in the same
 * pair of pickers. A change travels upwards: a picker reports its files, the pair names the field
 * they belong to, and the panel merges that into a new materials object for the caller. Nothing is
 * kept here, so the page must hand the new materials back for them to show.
 */
import { Plus, Upload } from 'lucide-react';
import { PictureDropTarget } from '../../forms/images/picture-drop-target.tsx';
import { SectionHead, Segmented, Strip } from '../../ui/index.ts';
import {
  type BatchMaterials,
  type MatchMode,
  materialsOfProduct,
  type ProductMaterials,
  productKey,
  productName,
} from './batch-lines.ts';
import s from './batch-page.module.css';
import { FileThumbnail } from './file-thumbnail.tsx';

/**
 * onChange takes the whole materials, not just the part that changed.
 */
type MaterialFieldsProps = {
  materials: BatchMaterials;
  matchMode: MatchMode;
  onMatchMode: (matchMode: MatchMode) => void;
  onChange: (materials: BatchMaterials) => void;
};

/** Scenes and models for detail pages: one set for all products, or one for each. */
export function MaterialFields({ materials, matchMode, onMatchMode, onChange }: MaterialFieldsProps) {
  // In normal mode a change is spread over the materials, so the product files and the bindings of
  // single products stay. Choices made for each product are therefore still there after switching
  // to normal and back.
  return (
    <>
      <BatchMatchModePanel value={matchMode} onChange={onMatchMode} />
      {matchMode === 'normal' ? (
        <>
          <SceneAndModel
            materials={materials}
            note="选填，可多选"
            onChange={(changes) => onChange({ ...materials, ...changes })}
          />
          <p className="hint">普通匹配会把这里的场景图、模特图复用到每条商品线路，商品图仍为最高优先级。</p>
        </>
      ) : (
        <BatchExactMatchPanel materials={materials} onChange={onChange} />
      )}
    </>
  );
}

const matchModes = [
  { value: 'normal', label: '普通匹配' },
  { value: 'exact', label: '精确匹配' },
] as const;

const explanations = {
  normal: '一组场景图、模特图复用到所有商品线路。',
  exact: '每个商品单独选择对应场景图和模特图。',
};

type BatchMatchModePanelProps = { value: MatchMode; onChange: (matchMode: MatchMode) => void };

/**
 * The hint below the switch follows the chosen mode.
 */
const BatchMatchModePanel = ({ value, onChange }: BatchMatchModePanelProps) => (
  <Segmented label="匹配方式" value={value} options={matchModes} hint={explanations[value]} onChange={onChange} />
);

function BatchExactMatchPanel({ materials, onChange }: Pick<MaterialFieldsProps, 'materials' | 'onChange'>) {
  const { productFiles, bindings } = materials;
  return (
    <>
      <SectionHead title="精确匹配素材" end="按商品逐条绑定" />
      {productFiles.length === 0 && <p className="hint">请先上传商品图。</p>}
      {productFiles.map((file, index) => {
        // The key stands for one product in bindings and also serves as React's key for its
        // section.
        const key = productKey(file, index);
        // The mode is fixed to exact, as this panel is drawn only then. Own is spread before the
        // changes when they are saved: new scenes for one product keep its models, and the other
        // bindings are copied over as they are.
        const own = materialsOfProduct(materials, 'exact', index);
        return (
          <section key={key} className={s.product} aria-label={productName(file, index)}>
            <div className={s.name}>
              <FileThumbnail file={file} label="商品" />
              <p>
                <b className="cut" title={file.name}>
                  {productName(file, index)}
                </b>
                <span className="hint">当前商品线路专属素材</span>
              </p>
            </div>
            <SceneAndModel
              materials={own}
              onChange={(changes) =>
                onChange({ ...materials, bindings: { ...bindings, [key]: { ...own, ...changes } } })
              }
            />
          </section>
        );
      })}
    </>
  );
}

/**
 * A missing note leaves the end of the picker's heading empty, as in the exact panel.
 */
type SceneAndModelProps = {
  materials: ProductMaterials;
  note?: string;
  onChange: (changes: Partial<ProductMaterials>) => void;
};

/**
 * Each picker reports only its own field, so choosing scenes can't overwrite the models.
 */
const SceneAndModel = ({ materials: { sceneFiles, modelFiles }, note, onChange }: SceneAndModelProps) => (
  <>
    <CompactFilePicker
      kind="场景"
      note={note}
      files={sceneFiles}
      onChange={(files) => onChange({ sceneFiles: files })}
    />
    <CompactFilePicker
      kind="模特"
      note={note}
      files={modelFiles}
      onChange={(files) => onChange({ modelFiles: files })}
    />
  </>
);

/**
 * kind is part of the visible texts: 场景 gives the title 场景图 and the labels 场景1, 场景2.
 */
type CompactFilePickerProps = {
  kind: '场景' | '模特';
  note: string | undefined;
  files: readonly File[];
  onChange: (files: File[]) => void;
};

/** As with the products, what is chosen replaces what was there. */
function CompactFilePicker({ kind, note, files, onChange }: CompactFilePickerProps) {
  const title = `${kind}图`;
  // Switches the tile from adding to replacing, in its title and its icon.
  const isEmpty = files.length === 0;
  // Removal compares File objects, so the same object listed twice would go both times. The labels
  // count by place: when the second of three scenes is removed, the third becomes 场景2. The drop
  // target hands its files straight to onChange without joining them to the old ones.
  return (
    <div className={s.kind}>
      <SectionHead title={title} end={note} />
      <Strip>
        {files.map((file, index) => (
          <FileThumbnail
            key={productKey(file, index)}
            file={file}
            label={`${kind}${index + 1}`}
            onRemove={() => onChange(files.filter((one) => one !== file))}
          />
        ))}
        <PictureDropTarget
          tile
          title={isEmpty ? title : `更换${title}`}
          icon={isEmpty ? Plus : Upload}
          onFiles={onChange}
        />
      </Strip>
    </div>
  );
}
