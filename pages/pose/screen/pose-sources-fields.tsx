/*
 * Draws the field for the source of the poses in its two forms: small pictures of the chosen
 * poses, or a choice between system templates and own uploads. Both open the same library through
 * work and keep no state, taking selection, source and busy flag from the view.
 */
import { Button, SectionHead, Segmented } from '../../ui/index.ts';
import { mostPoses } from '../folder/folder-batch.ts';
import { selectedPoseThumbnails } from '../workspace/library-entries.ts';
import { isFrozen } from '../workspace/model-choices.ts';
import { runSources } from '../workspace/request-input.ts';
import { PosePicture } from './pose-picture.tsx';
import s from './settings.module.css';
import type { PoseParts } from './task-cards.tsx';

type SourceFieldsProps = PoseParts & { isSignedIn: boolean };

/** The poses that the seller has chosen, one picture for each. */
export function ChosenPoses({ work, view, isSignedIn }: SourceFieldsProps) {
  // While the batch is frozen the library button is disabled and its text gives the reason.
  const frozen = isFrozen(view);
  // The row holds five pictures at most, but the counter goes by the sources of the run: with 8 of
  // them it starts with 8 above five thumbnails.
  const thumbnails = selectedPoseThumbnails(view).slice(0, 5);
  return (
    <>
      <SectionHead
        title="姿势来源"
        end={
          <span className={s.open}>
            {`${runSources(view).length}/${mostPoses}`}
            <Button size="xs" disabled={!isSignedIn || frozen} aria-label="打开姿势库" onClick={work.openPoseLibrary}>
              {frozen ? '本批姿势已冻结' : '打开姿势库'}
            </Button>
          </span>
        }
      />
      {thumbnails.length > 0 && (
        <section aria-label="已选姿势缩略图" className={s.sources}>
          {thumbnails.map(({ key, title, ...image }, place) => (
            <span key={key} title={title}>
              <PosePicture image={image} alt={`${place + 1} ${title}`} />
            </span>
          ))}
        </section>
      )}
    </>
  );
}

/**
 * The const assertion keeps system and mine as literal types, so selectSmartSource is typed for
 * these two and not for any string.
 */
const smartSources = [
  { value: 'system', label: '系统模板' },
  { value: 'mine', label: '我的上传' },
] as const;

/** Where the program draws the poses from. */
export function SmartSources({ work, view: { smartSource, busy }, isSignedIn }: SourceFieldsProps) {
  // The source also sets the tab on which the library starts: mine leads to the own pictures,
  // system to those of the service.
  return (
    <>
      <SectionHead title="姿势来源" />
      <div className={s.line}>
        <Segmented
          aria-label="智能姿势来源选择"
          value={smartSource}
          options={smartSources}
          onChange={work.selectSmartSource}
          disabled={busy}
        />
        <Button size="s" disabled={!isSignedIn || busy} onClick={work.openPoseLibrary}>
          {smartSource === 'mine' ? '管理我的姿势' : '查看系统姿势'}
        </Button>
      </div>
      <p className="hint">从所选来源随机抽取不同素材，每张单独生成。</p>
    </>
  );
}
