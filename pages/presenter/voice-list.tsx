import { Play } from 'lucide-react';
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

export function VoiceList({ groups, previews, chosenId, onChoose, onTry }: VoiceListProps) {
  return (
    <section aria-label="可选音色">
      {groups.map(({ title, voices }) => (
        <section key={title} className={s.group}>
          <h3 className="hint">{title}</h3>
          {voices.map((voice) => (
            <div key={voice.id} className={s.voice} data-chosen={voice.id === chosenId || undefined}>
              <button type="button" aria-pressed={voice.id === chosenId} onClick={() => onChoose(voice)}>
                <b className="cut">{voice.name}</b>
                <span className="hint cut">{voiceDescription(voice)}</span>
              </button>
              {previewAddress(previews, voice.id) ? (
                <Button
                  kind="quiet"
                  size="xs"
                  icon={Play}
                  aria-label={`试听 ${voice.name}`}
                  onClick={() => onTry(voice)}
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
