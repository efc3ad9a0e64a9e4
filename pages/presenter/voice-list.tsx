/*
 * Draws the grouped voices as rows, each with a button to choose and, where a preview exists, one
 * to try. A single row button is in the tab order; walk moves the focus from there by reading the
 * buttons out of the DOM. Focusing a voice records its id, which makes it the next tab stop.
 */
import { Play } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { Button } from '../ui/index.ts';
import { voiceDescription } from './voice-groups.ts';
import s from './voice-list.module.css';
import { previewAddress, type VoicePreviews } from './voice-previews.ts';
import type { PresenterVoice } from './voices.ts';

interface VoiceListProps {
  groups: readonly { title: string; voices: readonly PresenterVoice[] }[];
  previews: VoicePreviews;
  chosenId: string | undefined;
  onChoose: (voice: PresenterVoice) => void;
  /** Chooses it too. */
  onTry: (voice: PresenterVoice) => void;
}

/** One stop for the keyboard, however many there are: arrow keys go on inside. */
export function VoiceList({ groups, previews, chosenId, onChoose, onTry }: VoiceListProps) {
  const [lastId, setLastId] = useState('');
  const ids = groups.flatMap(({ voices }) => voices.map(({ id }) => id));
  const list = useRef<HTMLElement>(null);
  // A string compares by value, so the effect runs when the voices or their order change and not
  // on each render with new arrays.
  const order = ids.join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: one that was chosen among a few may be far down among all
  useEffect(() => {
    // Scrolls for the row that holds the focus and for no other; 'nearest' leaves the list still
    // if that row is already in view.
    list.current?.querySelector(`.${s.voice}:focus-within`)?.scrollIntoView({ block: 'nearest' });
  }, [order]);
  // The last focused voice wins, then the chosen one, then the first. An id that the filter has
  // removed is passed over, otherwise no button could be reached by Tab.
  const stopId = [lastId, chosenId].find((id) => id && ids.includes(id)) ?? ids[0];
  // A click from the keyboard has detail 0 and a single click 1, so both pass. The try buttons
  // stay out of the tab order and are reached with the right arrow.
  return (
    <section ref={list} aria-label="可选音色" onKeyDown={walk}>
      {groups.map(({ title, voices }) => (
        <section key={title} className={s.group}>
          <h3 className="hint">{title}</h3>
          {voices.map((voice) => (
            <div key={voice.id} className={s.voice} data-chosen={voice.id === chosenId || undefined}>
              <button
                type="button"
                aria-pressed={voice.id === chosenId}
                tabIndex={voice.id === stopId ? 0 : -1}
                onFocus={() => setLastId(voice.id)}
                // The voices may move up: the second of a double click would choose another one.
                onClick={({ detail }) => detail !== 2 && onChoose(voice)}
              >
                <b className="cut">{voice.name}</b>
                <span className="hint cut">{voiceDescription(voice)}</span>
              </button>
              {previewAddress(previews, voice.id) ? (
                <Button
                  kind="quiet"
                  size="xs"
                  icon={Play}
                  aria-label={`试听 ${voice.name}`}
                  tabIndex={-1}
                  onClick={({ detail }) => detail !== 2 && onTry(voice)}
                >
                  试听
                </Button>
              ) : (
                <span className="hint">待生成试听</span>
              )}
            </div>
          ))}
        </section>
      ))}
    </section>
  );
}

const steps: Record<string, readonly [down: number, aside: number]> = {
  ArrowDown: [1, 0],
  ArrowUp: [-1, 0],
  ArrowRight: [0, 1],
  ArrowLeft: [0, -1],
};

/** Up and down through the voices, and aside to where one is tried. */
function walk(event: KeyboardEvent<HTMLElement>): void {
  const step = steps[event.key];
  if (!step) return;
  // Comes after the check for known keys, so arrows do not scroll the page while Tab and Enter
  // keep working.
  event.preventDefault();
  // Read in drawn order across all groups, so moving down from the last voice of one group leads
  // to the first of the next.
  const rows = [...event.currentTarget.querySelectorAll(`.${s.voice}`)].map((row) => [
    ...row.querySelectorAll('button'),
  ]);
  const button = event.target as HTMLButtonElement;
  const at = rows.findIndex((buttons) => buttons.includes(button));
  const place = rows[at]?.indexOf(button) ?? 0;
  const row = rows[at + step[0]];
  // Down from a try button, place 1, to a row without one falls back to that row's first button.
  // Left from place 0 looks up -1 and stays put the same way. Beyond the first or last row there
  // is no row and the focus does not move.
  (row?.[place + step[1]] ?? row?.[0])?.focus();
}
