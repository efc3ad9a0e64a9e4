/*
 * Puts together the page on which a seller orders a film that copies the movement of another. The
 * component owns the draft; the fields show it and send back partial changes, which `change`
 * merges in. `useMotionCapability` tells what the service offers or why it is closed, and
 * `useMotionButton` turns a press into an order and supplies the notice and the stage of the work.
 * While a stage is set, the page is locked and pasted pictures are ignored.
 */
import { useState } from 'react';
import { decimalPointsProduct } from '../../core/contracts/decimal-points.ts';
import { videoPriceHint } from '../../core/contracts/video/motion-transfer/price-hint.ts';
import { OutputFolderRow } from '../../forms/fields/output-folder-row.tsx';
import { usePastedPictures } from '../../forms/images/pasted-files.ts';
import { pictureAccept } from '../../forms/images/picked-pictures.ts';
import { takeFiles } from '../../forms/images/take-files.ts';
import { OwnThingsLine } from '../../forms/own-things-line.tsx';
import { TutorialVideoButton } from '../../forms/tutorial-video-button.tsx';
import { useToolOutputDir } from '../../forms/use-tool-output-dir.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { TaskMediaWaterfall } from '../../tasks/cards/task-media-waterfall.tsx';
import { Badge, Button, Message, Points, WorkMessage, WorkPage } from '../../ui/index.ts';
import s from './motion.module.css';
import { emptyMotion, type MotionDraft, orderedMotion, referencesOf } from './motion-form.ts';
import { MotionReferences } from './motion-references.tsx';
import { MotionSettingFields } from './motion-setting-fields.tsx';
import { MotionVideoField } from './motion-video-field.tsx';
import { useMotionButton } from './use-motion-button.ts';
import { useMotionCapability } from './use-motion-capability.ts';

/**
 * `onTaskSettled` isn't used here directly: it travels with the props into `useMotionButton`.
 */
type MotionTransferProps = Omit<WorkspacePageProps, 'onNavigate'> & { onTaskSettled: () => void };

/**
 * One key for the output folder, the tutorial and the list of tasks, so that all three belong to
 * this page.
 */
const page = 'motion_transfer';

/** The product of up to seven pictures copies the movement of a film. */
export function MotionTransfer(props: MotionTransferProps) {
  const { title, businessMode } = props;
  const [outputDir, chooseOutputDir] = useToolOutputDir(page, props);
  // Starts without a film, and so with `NaN` for its length, until the video field reports one.
  const [draft, setDraft] = useState(emptyMotion);
  // `closed` goes two ways: into the message above the fields, and into the button's hook.
  const { capability, view, failure: closed, reload, readAgain } = useMotionCapability(props);
  const { press, stage, notice, isRunning } = useMotionButton(props, {
    draft,
    outputDir,
    closed,
  });
  // Merges into the current draft, not the one from this render: the length of a film arrives
  // later than the film and would otherwise undo what was entered in between. `references` and
  // `settings` are replaced whole, so callers pass them complete.
  const change = (changes: Partial<MotionDraft>) => setDraft((current) => ({ ...current, ...changes }));
  // Until the capability is read, 7 stands in as the limit, so pictures can be added right away.
  const most = view?.maxReferenceImages ?? 7;
  usePastedPictures((files) => {
    // A paste comes from the whole page, not from a field, so it needs its own check while an
    // order is being placed.
    if (stage !== '') return;
    const { references } = draft;
    // Only the free places count: with five pictures and a limit of seven, two more fit. What
    // doesn't is told below, even if nothing was taken.
    const { taken, leftOut } = takeFiles(files, pictureAccept, most - references.length);
    if (taken.length > 0) change({ references: [...references, ...referencesOf(taken)] });
    if (leftOut) notice.tell(leftOut, true);
  });
  // The service asks one point for each second, and for nothing else.
  const estimatedPoints = decimalPointsProduct(1, draft.seconds) ?? '';

  // The button gives `press` the capability, view, draft and price of this very render, which are
  // what the seller sees, along with `readAgain` to ask the service once more. Without a
  // selectable view it stays disabled. The settings and the line about own things need the view
  // too, and until it arrives, or a reason for being closed does, a busy message takes the place
  // of the settings.
  return (
    <WorkPage
      title={title}
      status={isRunning && <Badge state="run">生成中</Badge>}
      actions={<TutorialVideoButton page={page} />}
      locked={stage !== ''}
      fields={
        <>
          <Message
            tone="warning"
            action={
              <Button size="xs" onClick={reload}>
                重新加载
              </Button>
            }
          >
            {closed}
          </Message>
          <MotionVideoField
            draft={draft}
            // Of the film alone: its length comes a moment later, and would end what speaks of the whole form.
            tell={(sentence, hasFailed) => notice.tell(sentence, hasFailed, { fields: ['video'] })}
            onChange={change}
          />
          <MotionReferences
            most={most}
            draft={draft}
            tell={notice.tell}
            onChange={(references) => change({ references })}
          />
          {view && <MotionSettingFields view={view} draft={draft} onChange={change} />}
          {!view && !closed && (
            <Message bare busy>
              正在读取可用参数…
            </Message>
          )}
        </>
      }
      dock={
        <>
          <WorkMessage message={notice.message} hasFailed={notice.hasFailed} />
          {view && <OwnThingsLine things={[orderedMotion(businessMode, view, draft)]} unit="条" />}
          <OutputFolderRow folder={outputDir} chooseLabel="选择视频保存位置" onChoose={chooseOutputDir} />
          <p className={s.price}>
            <Points>{videoPriceHint(capability, draft.seconds)}</Points>
          </p>
          <Button
            kind="spend"
            size="l"
            wide
            busy={stage}
            disabled={!view?.selectable}
            onClick={() => press({ capability, view, draft, outputDir, estimatedPoints }, readAgain)}
          >
            立即生成视频
          </Button>
        </>
      }
    >
      <TaskMediaWaterfall
        apiClient={props.apiClient}
        businessMode={businessMode}
        page={page}
        emptyTitle="暂无动作迁移任务"
        emptyDescription="上传动作视频和参考图后生成，视频会显示在这里。"
      />
    </WorkPage>
  );
}
