/*
 * Shows the canvases as a wall of cards below a row of tutorials that can be folded away, with
 * buttons to make, copy and delete them. The page owns none of this data: it calls the methods of
 * the `list` it is given and draws the items, busy mark and error texts found there. Reading is
 * tied to the page's layer being active. Since cards move up when one is deleted, each card also
 * tells what stands before it, so that a resting pointer's next press can be judged.
 */
import { ChevronDown, ChevronRight, Frame, Play, Plus } from 'lucide-react';
import { useState } from 'react';
import { useWhenShown } from '../../forms/use-when-shown.ts';
import {
  Button,
  Card,
  Icon,
  isMeantClick,
  Message,
  OlderButton,
  OverviewPage,
  Picture,
  SectionHead,
  Skeleton,
  Spinner,
  useLayerActive,
  Wall,
} from '../../ui/index.ts';
import s from './canvas-list.module.css';
import { relativeTimeText } from './relative-time.ts';
import type { CanvasList, CanvasListItem } from './use-canvas-list.ts';

const untitled = '未命名画布';

/** Beside the page's own files. `npm run manual` takes the pictures. */
const canvasTutorialCovers = [1, 2, 3, 4].map((step) => `canvas/video-tutorials/canvas-tutorial-step-0${step}.jpg`);

interface CanvasListPageProps {
  title: string;
  list: CanvasList;
  /**
   * Called for a pressed card and also for a canvas that was just made.
   */
  onOpen: (canvas: CanvasListItem) => void;
}

export function CanvasListPage({ title, list, onOpen }: CanvasListPageProps) {
  // `busy` names what is under way: 'create' for the tile here, or the id of a canvas for its
  // card. `error` stands above the wall, while `loadError` goes beside the heading and also turns
  // the button for older canvases into a retry.
  const { items, loading, error, loadError, busy, hasOlder } = list;
  // Canvases are made and deleted in the other market, too.
  useWhenShown(useLayerActive(), list.load);

  async function create(): Promise<void> {
    // Without a canvas in return nothing is opened, and the page stays where it is.
    const created = await list.create();
    if (created) onOpen(created);
  }

  return (
    <OverviewPage title={title}>
      <Tutorials />
      <section className={s.section}>
        <SectionHead
          title="我的创作"
          end={
            // Beside the heading: it comes by itself, and must move no canvas under the hand.
            loadError && (
              <Message
                bare
                tone="danger"
                className={s.unread}
                action={
                  <Button kind="quiet" size="xs" onClick={list.reload}>
                    重新加载
                  </Button>
                }
              >
                {loadError}
              </Message>
            )
          }
        />
        {error && <Message tone="danger">{error}</Message>}
        <Wall min={208}>
          <li>
            <button type="button" className={s.create} disabled={busy === 'create'} onClick={() => void create()}>
              {busy === 'create' ? <Spinner size={20} /> : <Icon of={Plus} size={24} />}
              新建
            </button>
            <p className={s.caption}>开始创作</p>
          </li>
          {loading && items.length === 0
            ? placeholders.map((place) => (
                <li key={place}>
                  <Skeleton className={s.cover} />
                </li>
              ))
            : items.map((item) => <CanvasCard key={item.id} item={item} list={list} onOpen={onOpen} />)}
        </Wall>
        {hasOlder && (
          <OlderButton
            of="画布"
            className={s.older}
            loading={loading}
            hasFailed={loadError !== ''}
            onClick={() => list.loadOlder()}
          />
        )}
        {!loading && items.length === 0 && !loadError && !hasOlder && (
          <p className="muted">还没有画布，点「新建」开始。</p>
        )}
      </section>
    </OverviewPage>
  );
}

/**
 * They stand in only while a list without items is loading. A later read leaves the present cards
 * in place.
 */
const placeholders = [1, 2, 3, 4, 5];

function Tutorials() {
  // Open whenever the page is mounted; folding it is not remembered beyond that.
  const [isOpen, setOpen] = useState(true);
  const label = isOpen ? '收起教程' : '展开教程';
  return (
    <section className={s.section}>
      <SectionHead
        title="新手教程"
        end={
          <Button
            kind="quiet"
            size="xs"
            icon={isOpen ? ChevronDown : ChevronRight}
            aria-expanded={isOpen}
            onClick={() => setOpen(!isOpen)}
          >
            {label}
          </Button>
        }
      />
      {isOpen && (
        <div className={s.tutorials}>
          {canvasTutorialCovers.map((cover, index) => (
            <button key={cover} type="button" className={s.tutorial} aria-label={`播放视频教程 ${index + 1}`}>
              <img src={cover} alt={`视频教程 ${index + 1}`} loading="lazy" draggable={false} />
              <span className={s.play}>
                <Icon of={Play} size={16} />
              </span>
            </button>
          ))}
        </div>
      )}
    </section>
  );
}

function CanvasCard({ item, list, onOpen }: Pick<CanvasListPageProps, 'list' | 'onOpen'> & { item: CanvasListItem }) {
  const { id, cover_preview_url: cover, node_count, updated_at } = item;
  // An empty title counts as none, too. The substitute is only for display and for the label of
  // the picture; the item itself stays as it is.
  const title = item.title || untitled;
  // Blocks the buttons of this card alone, so the others can be used meanwhile.
  const isBusy = list.busy === id;
  // The card is known by its predecessor, not by itself. In 0, 1, 2 the card 1 has '0' before it;
  // once 1 is deleted, 2 has '0' there as well, so the spot counts as the same and can be pressed
  // again. A copy put in front changes the predecessor at that place. For the first card the index
  // is -1, which gives undefined, and `firstId` steps in.
  const before = list.items[list.items.indexOf(item) - 1];
  return (
    <Card
      title={title}
      thing={before?.id ?? `first ${list.firstId}`} // the same for what a deletion brings under a resting hand
      error={list.refusals[id]}
      picture={
        <Picture alt={`打开画布：${title}`} className={s.cover} onOpen={() => isMeantClick() && onOpen(item)}>
          {cover ? (
            <img src={cover} alt={item.title || '画布封面'} loading="lazy" decoding="async" draggable={false} />
          ) : (
            <span className={s.blank}>
              <Icon of={Frame} size={24} />
            </span>
          )}
        </Picture>
      }
      actions={
        <>
          <Button kind="quiet" size="xs" disabled={isBusy} onClick={() => void list.duplicate(id)}>
            复制
          </Button>
          <Button
            paid // the next canvas moves under the hand
            kind="quiet"
            size="xs"
            danger
            disabled={isBusy}
            onClick={() => void list.remove(id)}
          >
            删除
          </Button>
        </>
      }
    >
      <p>
        <span>{node_count ?? 0} 个节点</span>
        <span>{relativeTimeText(updated_at)}</span>
      </p>
    </Card>
  );
}
