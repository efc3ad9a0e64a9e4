/*
 * Lets the user add, replace and remove the materials of a film draft, either as first and last
 * frame or as one strip per kind of reference. The draft belongs to the parent: changes go up
 * through `onChange` as a partial draft, and the new list comes back as props. `MaterialFields`
 * picks the layout and turns a change within one role into a full list with `withMaterials`. Kept
 * here is just whether the viewer of a frame is open.
 */
import { type ComponentProps, useState } from 'react';
import type { H3MaterialMode, H3MaterialRole } from '../../core/contracts/video/minimax-h3/materials.ts';
import { applyVideoModeSwitch, planVideoModeSwitch } from '../../core/contracts/video/minimax-h3/mode-switch.ts';
import {
  Field,
  FieldGrid,
  LinkButton,
  Message,
  Picture,
  SectionHead,
  Segmented,
  Strip,
  useConfirm,
} from '../../ui/index.ts';
import { type MaterialKind, materialsOf } from '../materials/material.ts';
import { MaterialDrop, MaterialPlace } from '../materials/material-drop.tsx';
import { MaterialThumb, MaterialViewer, UploadingMark, useMaterialAddress } from '../materials/material-thumb.tsx';
import type { VideoModel } from '../models/video-model.ts';
import s from './create.module.css';
import { type FilmMaterial, materialsFor, referenceRole, type VideoDraft, withMaterials } from './video-draft.ts';

type MaterialFieldsProps = {
  model: VideoModel;
  draft: VideoDraft;
  /** Materials that the service doesn't have yet, while all are brought there. */
  uploading: ReadonlySet<string>;
  tell: Tell;
  /**
   * Gets the changed fields alone; the parent has to merge them into its draft.
   */
  onChange: (changes: Partial<VideoDraft>) => void;
};
/**
 * Taken from `MaterialDrop`, so that its signature can change in one place.
 */
type Tell = ComponentProps<typeof MaterialDrop>['tell'];

const modes: { value: H3MaterialMode; label: string }[] = [
  { value: 'frames', label: '首尾帧' },
  { value: 'references', label: '多模态参考' },
];
/**
 * `ReferenceStrip` cuts the first two characters off for its short labels, so a word must keep a
 * prefix of that length.
 */
const words: Record<MaterialKind, string> = { image: '参考图', video: '参考视频', audio: '参考音频' };

/** The materials that the model takes: the ends of the film, or references of each kind. */
export function MaterialFields({ model, draft, uploading, tell, onChange }: MaterialFieldsProps) {
  const confirm = useConfirm();
  const { materialMode, materials } = draft;
  // The part of the draft's materials that this model uses in the current mode.
  const shown = materialsFor(model, draft);

  // Plans the switch from the roles in use, asks the user if the plan calls for it, and passes the
  // answer to `applyVideoModeSwitch`, which names the resulting mode.
  async function switchMode(target: H3MaterialMode) {
    const asked = shown.map(({ role }) => ({ role, status: 'local' }) as const);
    const plan = planVideoModeSwitch(materialMode, target, asked);
    const question = { title: '切换素材方式？', body: '已添加的素材会被移除。', action: '切换' };
    const isConfirmed = !plan.needsConfirmation || (await confirm(question));
    const { mode } = applyVideoModeSwitch(plan, isConfirmed);
    // When the mode stays as it was, the draft is left alone and no material is lost.
    if (mode === materialMode) return;
    // Drops the materials that were in use and keeps the rest. `includes` compares by identity, so
    // `materialsFor` must return the draft's own objects, not copies.
    onChange({ materialMode: mode, materials: materials.filter((material) => !shown.includes(material)) });
  }

  // Swaps all that one role holds, so callers pass its complete new list; an empty list clears the
  // role.
  const replace = (role: H3MaterialRole, replacement: readonly FilmMaterial[]) =>
    onChange({ materials: withMaterials(model, draft, role, replacement) });
  // Both are needed: a draft left in frames mode shows the strips under a model that takes no
  // frames.
  const isWithFrames = model.takesFrames && materialMode === 'frames';
  // With 5 materials in the draft and 3 in use, the warning speaks of 2. They remain in the draft.
  const unused = materials.length - shown.length;
  // A kind whose `most` is 0 gets no strip.
  return (
    <>
      {model.takesFrames && <Segmented label="素材" value={materialMode} options={modes} onChange={switchMode} />}
      <Message bare tone="warning">
        {unused > 0 && `还有 ${unused} 个素材，${model.label} 不会用到`}
      </Message>
      {isWithFrames ? (
        <FieldGrid>
          <FrameField label="首帧" end="first_frame" {...{ materials, uploading, tell }} onChange={replace} />
          <FrameField label="尾帧" end="last_frame" {...{ materials, uploading, tell }} onChange={replace} />
        </FieldGrid>
      ) : (
        (['image', 'video', 'audio'] as const)
          .filter((kind) => model.most[kind] > 0)
          .map((kind) => (
            <ReferenceStrip
              key={kind}
              kind={kind}
              most={model.most[kind]}
              uploading={uploading}
              tell={tell}
              materials={shown.filter((material) => material.kind === kind)}
              onChange={(references) => replace(referenceRole(kind), references)}
            />
          ))
      )}
    </>
  );
}

type FrameFieldProps = {
  label: string;
  end: 'first_frame' | 'last_frame';
  /**
   * The draft's whole list, from which the field finds its own by role.
   */
  materials: readonly FilmMaterial[];
  uploading: ReadonlySet<string>;
  tell: Tell;
  onChange: (role: H3MaterialRole, replacement: readonly FilmMaterial[]) => void;
};

/** The picture that the film begins or ends with. */
function FrameField({ label, end: role, materials, uploading, tell, onChange }: FrameFieldProps) {
  const frame = materials.find((material) => material.role === role);
  // Serves the empty place and the filled one alike, so a file dropped on a picture replaces it.
  const take = (files: readonly File[]) =>
    onChange(
      role,
      materialsOf(files, 'image').map((material) => ({ ...material, role })),
    );
  return (
    <Field label={label} note={frame && <LinkButton onClick={() => onChange(role, [])}>移除</LinkButton>}>
      {frame ? (
        <MaterialPlace kind="image" tell={tell} onFiles={take}>
          <FramePicture frame={frame} label={label} uploading={uploading.has(frame.id)} />
        </MaterialPlace>
      ) : (
        <MaterialDrop
          kind="image"
          className={s.frame}
          room={1}
          tell={tell}
          title={`上传${label}`}
          hint="选填"
          onFiles={take}
        />
      )}
    </Field>
  );
}

/**
 * The `alt` joins label and file name, as in 首帧 kettle.jpg, which tells the two frames apart by
 * name.
 */
function FramePicture({ frame, label, uploading }: { frame: FilmMaterial; label: string; uploading: boolean }) {
  const [isOpen, setOpen] = useState(false);
  const address = useMaterialAddress(frame, 480);
  return (
    <>
      <Picture className={s.frame} src={address} alt={`${label} ${frame.name}`} onOpen={() => setOpen(true)}>
        {uploading ? <UploadingMark /> : undefined}
      </Picture>
      {isOpen && <MaterialViewer material={frame} label={label} onClose={() => setOpen(false)} />}
    </>
  );
}

type ReferenceStripProps = {
  kind: MaterialKind;
  most: number;
  materials: readonly FilmMaterial[];
  uploading: ReadonlySet<string>;
  tell: Tell;
  onChange: (materials: readonly FilmMaterial[]) => void;
};

/**
 * Adding and removing both send up the strip's complete list. The place for new files takes what
 * is left, so 3 of 4 leaves room for 1, and it disappears once the strip is full. Thumbs are
 * numbered by position: 参考图 gives 图1, 图2, and removing the first makes the second 图1.
 */
function ReferenceStrip({ kind, most, materials, uploading, tell, onChange }: ReferenceStripProps) {
  const word = words[kind];
  const role = referenceRole(kind);
  return (
    <>
      <SectionHead title={word} end={`${materials.length}/${most}`} />
      <Strip>
        {materials.map((material, index) => (
          <MaterialThumb
            key={material.id}
            material={material}
            label={`${word.slice(2)}${index + 1}`}
            uploading={uploading.has(material.id)}
            onRemove={() => onChange(materials.toSpliced(index, 1))}
          />
        ))}
        {materials.length < most && (
          <MaterialDrop
            kind={kind}
            tile
            title={`添加${word}`}
            room={most - materials.length}
            tell={tell}
            onFiles={(files) => {
              // The role has to be added to what `materialsOf` returns, as `h3Material` later puts
              // it into the request.
              const added = materialsOf(files, kind).map((material) => ({ ...material, role }));
              // New ones go to the end, so those already there keep their numbers.
              onChange([...materials, ...added]);
            }}
          />
        )}
      </Strip>
    </>
  );
}
