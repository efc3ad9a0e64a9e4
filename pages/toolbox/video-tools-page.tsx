/*
 * Lays out the page where a video is chosen, priced and sent off, with the wall of jobs beside it.
 * Just the chosen tool and resolution are state of this component. The film, its preparation and
 * the jobs come from useVideoTools, and the quote, the tab and the offered resolutions are worked
 * out from both at each render. A request from another page enters through an effect, which may
 * change the choice and hand its film to the work.
 */
import { RefreshCw, Scissors } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { currentAccountScope, isAccountScopeCurrent } from '../core/base/account-scope.ts';
import { scalarText } from '../core/base/reply-readers.ts';
import { OwnThingsLine } from '../forms/own-things-line.tsx';
import { useNotice } from '../forms/use-notice.ts';
import type { VideoToolsOpenRequest, WorkspacePageProps } from '../forms/workspace-page.ts';
import {
  Button,
  Empty,
  Message,
  Points,
  SectionHead,
  Segmented,
  Skeleton,
  Tabs,
  Wall,
  WorkMessage,
  WorkPage,
} from '../ui/index.ts';
import { resolutionLabel, videoToolQuote } from './job-states.ts';
import { SourceVideo } from './source-video.tsx';
import { choiceFor, isOffered, resolutionsFor, type ToolKey, tabOf, toolLabels } from './tool-choice.ts';
import { ToolJobCard } from './tool-job-card.tsx';
import s from './toolbox.module.css';
import { videoToolTabs } from './tools.ts';
import { useVideoTools } from './use-video-tools.ts';

type VideoToolsPageProps = Omit<WorkspacePageProps, 'title' | 'onNavigate'> & {
  openRequest: VideoToolsOpenRequest | undefined;
  onTaskSettled: () => void;
};

/** A video is sharpened, freed of its subtitles, or parted into voice and background. */
export function VideoToolsPage(props: VideoToolsPageProps) {
  const { session, active, openRequest } = props;
  const { work, view } = useVideoTools(props);
  // Tool and resolution are kept as one value, so that no render sees a new tool with a resolution
  // that was meant for the old one.
  const [{ tool, resolution }, setChoice] = useState(() => choiceFor('enhance_fast'));
  const { capabilities, preparation, cards, submitting, loadingHistory, isListed, listFailure, nextCursor } = view;
  const barred = work.whyBarred(tool, resolution);
  // The reason for a bar is among the inputs, so a refusal can go once that reason does, even if
  // the seller has changed nothing.
  const notice = useNotice({ video: view.fileName, tool, resolution, barred }, work.notice);
  // The placeholder stands for a list that has never come. During a later refresh the cards stay
  // as they are.
  const isFirstLoading = loadingHistory && !isListed;
  const isExpired = preparation !== null && work.isExpired(preparation);
  // An expired preparation gives no quote. The dock then says 暂无报价 and the button is disabled,
  // though the film is still shown.
  const quote = preparation && !isExpired ? videoToolQuote(preparation, tool, resolution) : undefined;
  const tab = tabOf(tool);
  const resolutions = resolutionsFor(tool, preparation);

  // A ref serves here because remembering the id needs no new render. It starts at 0, so a request
  // with the id 0 would be passed over.
  const appliedId = useRef(0);
  const apply = useEffectEvent(({ id, accountGeneration, source, ...request }: VideoToolsOpenRequest) => {
    const account = currentAccountScope();
    // A request made under an earlier sign-in is dropped, so its film can't end up in the account
    // that is now open.
    const isMeant = accountGeneration === account.generation && isAccountScopeCurrent(account);
    if (id === appliedId.current || !isMeant) return;
    // The effect runs again with the same request each time the page becomes active. Without this
    // mark, coming back would fetch the film again and undo the seller's choice.
    appliedId.current = id;
    // Whoever comes back to the open tab finds his choice as he left it.
    if (source || tabOf(request.tool) !== tab) setChoice(choiceFor(request.tool));
    if (source) void work.chooseRemote(source);
  });
  useEffect(() => {
    if (active && openRequest) apply(openRequest);
  }, [active, openRequest]);

  // A change from enhance_fast to enhance_standard at 4K keeps 4K. Where the new tool doesn't
  // offer the present resolution, choiceFor supplies a pair that fits together.
  const choose = (chosen: ToolKey) => {
    const hasSame = resolutionsFor(chosen, preparation).includes(resolution);
    setChoice(hasSame ? { tool: chosen, resolution } : choiceFor(chosen));
  };
  // Empty parts are left out before joining, so a missing label leaves no stray dot. A full line
  // reads like 视频高清 · 快速 · 1080P.
  const facts = [tab?.label, toolLabels[tool], resolutionLabel(resolution)].filter(Boolean).join(' · ');
  return (
    <WorkPage
      title="视频处理"
      actions={
        <Button icon={RefreshCw} size="s" busy={loadingHistory && '刷新中'} disabled={!session} onClick={work.refresh}>
          刷新
        </Button>
      }
      locked={submitting}
      fields={
        <>
          <Tabs
            aria-label="处理方式"
            value={tab?.key ?? 'enhance'}
            options={videoToolTabs.map(({ key, label }) => ({ value: key, label }))}
            onChange={(key) => choose(videoToolTabs.find((one) => one.key === key)?.tools[0] ?? 'enhance_fast')}
          />
          <SourceVideo
            view={view}
            isExpired={isExpired}
            tell={notice.tell}
            onChoose={work.chooseFile}
            onRead={work.read}
          />
          {tab && tab.tools.length > 1 && (
            <Segmented
              label={tab.key === 'enhance' ? '处理速度' : '处理效果'}
              value={tool}
              options={tab.tools.map((value) => ({
                value,
                label: toolLabels[value],
                disabled: !isOffered(capabilities, value),
              }))}
              onChange={choose}
            />
          )}
          {resolutions.length > 0 && (
            <Segmented
              label="输出分辨率"
              value={resolution}
              options={resolutions.map((value) => ({ value, label: resolutionLabel(value) }))}
              onChange={(chosen) => setChoice({ tool, resolution: chosen })}
            />
          )}
        </>
      }
      dock={
        <>
          <WorkMessage {...notice} />
          <OwnThingsLine {...work.films(tool, resolution)} unit="条" />
          {preparation && (
            <p className={s.price}>
              <span>{facts}</span>
              {quote ? <Points>{`${scalarText(quote.points)} 点`}</Points> : <span className="muted">暂无报价</span>}
            </p>
          )}
          <Button
            kind="spend"
            size="l"
            wide
            busy={submitting && '提交中'}
            disabled={!quote}
            onClick={() => work.submit(tool, resolution)}
          >
            开始处理
          </Button>
          <p className="hint">实际扣点以服务端回执为准</p>
        </>
      }
    >
      <div className={s.head}>
        <SectionHead title="处理任务" note={cards.length > 0 && cards.length} />
      </div>
      <Message tone="danger">{listFailure}</Message>
      {cards.length === 0 && !isFirstLoading && !listFailure ? (
        <Empty icon={Scissors} title="暂无处理任务">
          上传视频并开始处理后，结果会显示在这里。
        </Empty>
      ) : (
        <Wall min={220}>
          {cards.map((job) => (
            <ToolJobCard key={job.requestId || job.id} job={job} />
          ))}
          {isFirstLoading && (
            <li>
              <Skeleton className={s.pictureToCome} />
            </li>
          )}
        </Wall>
      )}
      {nextCursor !== undefined && (
        <Button className={s.more} busy={loadingHistory && '加载中'} onClick={work.loadMore}>
          加载更多
        </Button>
      )}
    </WorkPage>
  );
}
