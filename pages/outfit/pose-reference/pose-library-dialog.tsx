/*
 * Shows the poses of one source in a full dialog and hands the shown ones, as a group, to the
 * caller. The source chosen here drives usePoseLibrary, which gives the list, its loading state
 * and the upload. The family only narrows what has been loaded. Binding calls onBind first and
 * onClose after it, and it can't be pressed while the list loads, has failed, is empty or an
 * upload runs.
 */
import { Accessibility, Upload } from 'lucide-react';
import { useState } from 'react';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { LongWall } from '../../forms/assets/long-wall.tsx';
import { PoseCard, poseImageTypes, poseTemplateDisplayName } from '../../pose/index.ts';
import { Button, CloseButton, Dialog, Empty, Message, Segmented, Select } from '../../ui/index.ts';
import { useFileChooser } from '../workspace/file-chooser.tsx';
import s from './pose-library-dialog.module.css';
import {
  allFamilies,
  type PoseLibraryItem,
  type PoseSource,
  poseFamilyLabel,
  poseFamilyOptions,
} from './pose-library-items.ts';
import { usePoseLibrary } from './use-pose-library.ts';

const sources = [
  { value: 'system', label: '自带姿势库' },
  { value: 'custom', label: '自定义姿势库' },
] as const;

type PoseLibraryBindDialogProps = {
  apiClient: ApiClient;
  currentFamily: string;
  /**
   * Read together with currentFamily when the dialog is first rendered. Both then live on as
   * state, so later changes of these props don't move the choice.
   */
  currentSource: PoseSource;
  /** Gets all poses that are shown. */
  onBind: (items: readonly PoseLibraryItem[], family: string) => void;
  onClose: () => void;
};

/** Binds a group of poses, out of which each picture takes one. Render it to open it. */
export function PoseLibraryBindDialog(props: PoseLibraryBindDialogProps) {
  const { apiClient, currentFamily, currentSource, onBind, onClose } = props;
  const [source, setSource] = useState(currentSource);
  const [family, setFamily] = useState(currentFamily);
  // The hook is given the source, so switching the source changes the list. The switch is disabled
  // during an upload.
  const { items, error, isLoading, uploading, upload, reload, isCurrent } = usePoseLibrary(apiClient, source);
  const chooser = useFileChooser({
    name: '上传自定义姿势图片',
    accept: poseImageTypes.join(),
    multiple: true,
    onFiles: (files) => void upload(files),
  });
  const isOwn = source === 'custom';
  // Own poses carry no family, so a family chosen earlier must not filter them: each would be
  // dropped. With 'all' the list of the service passes whole as well.
  const shown = isOwn || family === allFamilies ? items : items.filter((item) => item.family === family);
  // Count, wall and empty notice wait for this. Otherwise a list that is still loading would be
  // announced as having no poses.
  const isListed = !isLoading && !error;

  function bind() {
    // A press that comes when the hook no longer holds its list for current binds nothing and
    // leaves the dialog open.
    if (!isCurrent()) return;
    // For own poses the family is given as allFamilies, since the state may still hold one that
    // was picked for the other source.
    onBind(shown, isOwn ? allFamilies : family);
    onClose();
  }

  return (
    <Dialog
      title="绑定姿势库"
      note="选择自带或自定义姿势，自动为每套服装分配动作"
      unsaved={false}
      size="full"
      light
      closeLabel="关闭姿势库"
      onClose={onClose}
      aside={isListed && <span className="muted num">{`共 ${shown.length} 个姿势`}</span>}
      actions={
        <>
          <CloseButton>取消</CloseButton>
          <Button kind="primary" disabled={!isListed || uploading || shown.length === 0} onClick={bind}>
            {`绑定${isOwn ? '自定义姿势库' : poseFamilyLabel(family)}`}
          </Button>
        </>
      }
    >
      <div className={s.tools}>
        <Segmented
          aria-label="姿势库来源"
          value={source}
          options={sources}
          disabled={uploading}
          onChange={(chosen) => setSource(chosen)}
        />
        {isOwn ? (
          <>
            <p className="hint">使用已保存的姿势，或添加自己的姿势图片</p>
            <Button icon={Upload} busy={uploading && '正在上传…'} disabled={isLoading} onClick={chooser.open}>
              上传自定义姿势
            </Button>
          </>
        ) : (
          <Select aria-label="绑定姿势分类" value={family} options={poseFamilyOptions} onChange={setFamily} />
        )}
        {chooser.input}
      </div>
      {isLoading && <Message busy>正在加载姿势库…</Message>}
      {error && (
        <Message
          tone="danger"
          action={
            <Button size="xs" onClick={reload}>
              重新加载
            </Button>
          }
        >
          {error}
        </Message>
      )}
      {isListed && shown.length === 0 && (
        <Empty
          icon={Accessibility}
          title={isOwn ? '还没有自定义姿势，上传姿势图片后即可绑定。' : '这个分类暂时没有可用姿势，请选择其他分类。'}
        />
      )}
      {isListed && shown.length > 0 && (
        <section className={s.wall} aria-label="姿势库预览">
          <LongWall
            items={shown}
            list={`${source} ${family}`}
            min={110}
            card={(item) => <PoseTile key={item.key} item={item} place={shown.indexOf(item)} />}
          />
        </section>
      )}
    </Dialog>
  );
}

/**
 * The place is counted from 0 among the shown poses, not in the whole library: the third pose of a
 * chosen family has place 2, even if nine others stand before it in the full list.
 */
function PoseTile({ item: { pose, previewUrl }, place }: { item: PoseLibraryItem; place: number }) {
  return <PoseCard name={poseTemplateDisplayName(pose, place)} image={{ address: previewUrl }} />;
}
