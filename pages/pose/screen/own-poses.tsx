/*
 * Draws the tab of the seller's own pictures as one wall: a tile for uploads, then the local
 * uploads, the waiting entries and the confirmed ones. isConfirmed splits the entries, so each
 * stands in exactly one of the last two groups. A press on a waiting entry resumes its processing,
 * while a press on a confirmed one toggles it in the selection under a key made from its receipt.
 * The component holds no state: the dialog passes in both lists, and the rest is read from the
 * view.
 */
import { Plus } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button, DropTarget, Message, Points, SectionHead, Wall } from '../../ui/index.ts';
import { poseImageTypes } from '../assets/own-picture.ts';
import { receiptKey } from '../requests/pose-sources.ts';
import type { OwnPoseEntry } from '../workspace/library-entries.ts';
import type { LocalUpload } from '../workspace/pose-view.ts';
import type { LibraryTabProps } from './featured-poses.tsx';
import s from './library.module.css';
import { choiceLabel, PoseCard } from './pose-card.tsx';

type OwnPosesProps = LibraryTabProps & {
  /**
   * The dialog uses the same array for the number on the tab and for the names of the chosen keys.
   */
  entries: readonly OwnPoseEntry[];
  /** Not listed by the service yet. */
  local: readonly LocalUpload[];
  /**
   * Receives the files of one pick together; the dialog holds their number against mostPoses and
   * takes them as a whole or not at all.
   */
  onUpload: (files: File[]) => void;
};

/**
 * Both conditions are needed, since the selection key is made from the receipt: an entry that is
 * ready but has no receipt stays among the waiting ones.
 */
const isConfirmed = ({ status, receiptId }: OwnPoseEntry) => status === 'ready' && Boolean(receiptId);

/** The seller's own pictures: what can be used, what waits, and what is on its way. */
export function OwnPoses({ work, view, entries, local, browseOnly, onToggle, onUpload }: OwnPosesProps) {
  const { draftSelection, busy, uploadingReferences, deletingAssetId, libraryLoading, libraryErrors } = view;
  const confirmed = entries.filter(isConfirmed);
  const waiting = entries.filter((entry) => !isConfirmed(entry));
  // A running upload blocks the tile, the removal of local uploads and the resuming of waiting
  // entries. It does not block the choosing of confirmed poses, which goes by isLocked.
  const isAtWork = busy || uploadingReferences;
  // Spread into the waiting and the confirmed cards alike. PoseCard draws no remove button when
  // onRemove is undefined, so one deletion under way hides the button on all these cards.
  // browseOnly plays no part, so pictures can be removed in the smart mode as well.
  const remover = ({ referenceAssetId, name }: OwnPoseEntry) => ({
    removeLabel: `删除${name}`,
    onRemove: busy || deletingAssetId ? undefined : () => void work.deleteUploadedPose(referenceAssetId),
  });
  // One local upload is enough to keep the hint away, and so is a list that is still being read,
  // because it may yet bring entries.
  const isEmpty = entries.length + local.length === 0 && !libraryLoading.uploads;
  return (
    <>
      <SectionHead title="我的上传" note="上传后可在同一账号换电脑继续使用" />
      {libraryErrors.uploads && <Message tone="danger">{libraryErrors.uploads}</Message>}
      <div className={s.wall}>
        <Wall min={112}>
          <li className={s.pose}>
            <DropTarget
              title="选择图片"
              icon={Plus}
              hint={
                <>
                  JPEG / PNG / AVIF · 最多 10 张
                  <span className={s.price}>
                    <Points>每张预计 0.50 点，</Points>上传后自动确认
                  </span>
                </>
              }
              accept={poseImageTypes.join()}
              disabled={isAtWork}
              onFiles={onUpload}
              className={s.upload}
            />
            <p>上传自定义姿势</p>
          </li>
          <PoseGroup label="正在上传的本地姿势图">
            {local.map(({ id, picture, status }) => (
              <PoseCard
                key={id}
                name={picture.name}
                image={{ file: picture }}
                badge={status}
                removeLabel={`移除 ${picture.name}`}
                onRemove={isAtWork ? undefined : () => work.removeLocalUpload(id)}
              />
            ))}
          </PoseGroup>
          <PoseGroup label="待确认的云姿势原图">
            {waiting.map((entry) => (
              <PoseCard
                key={entry.referenceAssetId}
                name={entry.name}
                image={{ file: entry.file, address: entry.referencePreviewUrl }}
                badge={entry.state}
                label={`${entry.name}，处理后选择姿势`}
                onPress={
                  isAtWork || deletingAssetId ? undefined : () => void work.resumeUploadedPose(entry.referenceAssetId)
                }
                {...remover(entry)}
              />
            ))}
          </PoseGroup>
          <PoseGroup label="已确认的云姿势参考图">
            {confirmed.map((entry, place) => {
              // The filter has let only entries with a receipt into this group, so the fallback
              // merely satisfies the optional type.
              const key = receiptKey(entry.receiptId ?? '');
              // deletingAssetId is an empty string when nothing is being deleted. While a deletion
              // runs, no confirmed card can be toggled, not just the one concerned.
              const isLocked = browseOnly || busy || deletingAssetId !== '';
              return (
                <PoseCard
                  key={key}
                  name={entry.name}
                  place={place}
                  image={{ file: entry.file, address: entry.referencePreviewUrl }}
                  badge={entry.state}
                  selected={!browseOnly && draftSelection.includes(key)}
                  label={browseOnly ? entry.name : choiceLabel(entry.name, draftSelection, key)}
                  onPress={isLocked ? undefined : () => onToggle(key)}
                  {...remover(entry)}
                />
              );
            })}
          </PoseGroup>
        </Wall>
        {libraryLoading.uploads && <p className="hint">正在同步我的姿势…</p>}
        {isEmpty && <p className="hint">还没有自己的姿势图。上传后会一直保存在账号中。</p>}
        {view.readyCursor && (
          <Button size="s" disabled={libraryLoading.uploads} onClick={() => void work.loadMoreReadyPoses()}>
            加载更多已确认图
          </Button>
        )}
        {view.uploadedCursor && (
          <Button size="s" disabled={libraryLoading.uploads} onClick={() => void work.loadMoreUploadedReferences()}>
            加载更多已上传图
          </Button>
        )}
      </div>
      <p className="hint">
        {`上传后永久保存在我的姿势；${browseOnly ? '' : '确认只应用本次选择，'}新确认预计扣 0.50 点，实际费用以服务端回执为准。`}
      </p>
    </>
  );
}

/** Cards of one kind, which stand in one wall with the others. */
function PoseGroup({ label, children }: { label: string; children: ReactNode[] }) {
  return (
    children.length > 0 && (
      // biome-ignore lint/a11y/useSemanticElements: a list may hold groups of its items
      <div role="group" aria-label={label} className={s.group}>
        {children}
      </div>
    )
  );
}
