/*
 * Lets the user search, try and choose a voice, and set its speed, volume and emotion. The choice
 * and the settings live in the shared view and are changed through work; the filter and the voice
 * being tried are local and are lost when the component unmounts. The voices pass through
 * groupPresenterVoices with the filter, and VoiceList draws the result. Trying a voice also
 * chooses it, and starts the player at the bottom.
 */
import { useState } from 'react';
import { FieldGrid, Fold, LinkButton, NumberField, SearchField, SectionHead, Select, Skeleton } from '../ui/index.ts';
import { chosenEmotion, chosenVoice, offeredEmotions } from './choices.ts';
import s from './presenter.module.css';
import { limits } from './presenter-form.ts';
import { spokenLength } from './prices.ts';
import type { StepProps } from './step-props.ts';
import { genderOptions, groupPresenterVoices, languageOptions, type VoiceFilter } from './voice-groups.ts';
import { VoiceList } from './voice-list.tsx';
import { previewAddress, type VoicePreviews } from './voice-previews.ts';
import type { PresenterVoice } from './voices.ts';

/**
 * The starting filter: an empty string in a field puts no limit on it.
 */
const everyVoice: VoiceFilter = { search: '', language: '', gender: '' };

export function VoiceFields({ work, view, previews, onStep }: StepProps & { previews: VoicePreviews }) {
  const [filter, setFilter] = useState(everyVoice);
  // press counts the trials and serves as the key of the player.
  const [tried, setTried] = useState<{ voice: PresenterVoice; press: number }>();
  const due = work.audiosDue();
  // Counts the texts still due rather than the whole script, so the note matches what would be
  // ordered.
  const length = due.reduce((sum, { text }) => sum + spokenLength(text), 0);
  const voices = view.options?.voices ?? [];
  const groups = groupPresenterVoices(voices, filter);
  // Two groups of 3 and 5 voices give 8. The group added for a hidden choice is not counted, so
  // the summary speaks of the matches alone.
  const shown = groups.reduce((sum, group) => sum + group.voices.length, 0);
  const chosen = chosenVoice(view);
  // Compared by identity, which works as long as chosenVoice returns an element of these voices
  // and not a copy. A choice that the filter hides gets a group of its own on top, so it stays
  // visible.
  const isChosenHidden = chosen && !groups.some((group) => group.voices.includes(chosen));
  // A reload with options already present does not count, so the list stays instead of turning
  // into placeholders.
  const isFirstLoad = !view.options && view.isLoadingOptions;
  // Looked up by id on each render; without an address no player is drawn.
  const triedAddress = tried && previewAddress(previews, tried.voice.id);

  const choose = ({ id }: PresenterVoice) => {
    work.change({ voiceId: id });
    // Choosing ends the search, but language and gender stay. The list may grow and move the
    // chosen voice, which VoiceList answers by scrolling to it.
    setFilter({ ...filter, search: '' });
  };
  const goBack = () => {
    work.clearNotice();
    onStep('script');
  };
  return (
    <>
      <div className={s.search}>
        <SectionHead
          title="选择音色"
          note={`试听免费 · ${due.length} 条文案 · ${length} 字`}
          end={<LinkButton onClick={goBack}>修改文案</LinkButton>}
        />
        {voices.some(({ enabled }) => enabled) && <VoiceSearch voices={voices} filter={filter} onFilter={setFilter} />}
      </div>
      <VoiceSettings work={work} view={view} />
      {isFirstLoad && <VoicesToCome />}
      {chosen && (
        <VoiceList
          groups={isChosenHidden ? [{ title: '当前音色', voices: [chosen] }, ...groups] : groups}
          previews={previews}
          chosenId={chosen.id}
          onChoose={choose}
          onTry={(voice) => {
            // The search stays: several of its voices are tried in a row.
            work.change({ voiceId: voice.id });
            // The first press gives 1, another on the same voice 2. The changed key mounts a new
            // audio element, so the clip plays from the start again even though its address is the
            // same.
            setTried((last) => ({ voice, press: (last?.press ?? 0) + 1 }));
          }}
        />
      )}
      {!isFirstLoad && <p className="hint">{summaryOf(voices, shown, previews)}</p>}
      {tried && triedAddress && (
        <div className={s.tried}>
          <span className="hint">{`正在试听：${tried.voice.name}`}</span>
          {/* biome-ignore lint/a11y/useMediaCaption: every clip says the same greeting */}
          <audio key={tried.press} controls autoPlay src={triedAddress} />
        </div>
      )}
    </>
  );
}

function summaryOf(voices: readonly PresenterVoice[], shown: number, previews: VoicePreviews): string {
  // Tells an absence of enabled voices, which no filter can cure, from a filter without matches.
  if (!voices.some(({ enabled }) => enabled)) return '没有可用音色，配置后会在这里显示中文音色名。';
  return shown > 0 ? `${shown} 个音色 · ${previews.size} 个可免费试听` : '没有匹配的音色。';
}

interface VoiceSearchProps {
  voices: readonly PresenterVoice[];
  filter: VoiceFilter;
  onFilter: (filter: VoiceFilter) => void;
}

function VoiceSearch({ voices, filter, onFilter }: VoiceSearchProps) {
  // The caller replaces the whole filter, so the fields that were not touched must be copied
  // along.
  const change = (changes: Partial<VoiceFilter>) => onFilter({ ...filter, ...changes });
  return (
    <>
      <SearchField
        placeholder="搜索音色名称、风格或语言"
        value={filter.search}
        onChange={(search) => change({ search })}
      />
      <FieldGrid>
        <Select
          aria-label="语言"
          value={filter.language}
          options={[{ value: '', label: '全部语言' }, ...languageOptions(voices)]}
          onChange={(language) => change({ language })}
        />
        <Select
          aria-label="性别"
          value={filter.gender}
          options={[{ value: '', label: '全部性别' }, ...genderOptions]}
          onChange={(gender) => change({ gender })}
        />
      </FieldGrid>
    </>
  );
}

function VoiceSettings({ work, view }: Pick<StepProps, 'work' | 'view'>) {
  const emotions = offeredEmotions(view);
  const offered = emotions.map(({ id, name }) => ({ value: id, label: name }));
  const lacksEmotions = offered.length === 0;
  // React's onBlur bubbles, so one handler on the fieldset serves both number fields, and moving
  // from one to the other settles them as well. Until then work holds the values as typed. Without
  // emotions the select has a single entry with the value '', which matches the fallback, and the
  // hint blames the voice if one is chosen.
  return (
    <Fold title="配音设置" summary="语速、音量与情绪">
      <fieldset onBlur={work.settleNumbers}>
        <FieldGrid>
          <NumberField
            label="语速"
            optional
            min={limits.speed[0]}
            max={limits.speed[1]}
            step={0.1}
            value={view.speed}
            onChange={(speed) => work.change({ speed })}
          />
          <NumberField
            label="音量"
            optional
            min={limits.volume[0]}
            max={limits.volume[1]}
            step={0.1}
            value={view.volume}
            onChange={(volume) => work.change({ volume })}
          />
        </FieldGrid>
      </fieldset>
      <Select
        label="情绪"
        value={chosenEmotion(view)?.id ?? ''}
        options={lacksEmotions ? [{ value: '', label: '情绪暂未开通' }] : offered}
        disabled={lacksEmotions}
        hint={lacksEmotions && chosenVoice(view) ? '当前音色暂不支持情绪' : undefined}
        onChange={(emotionId) => work.change({ emotionId })}
      />
    </Fold>
  );
}

function VoicesToCome() {
  // Eight rows hold the place of the list while the first options load.
  return Array.from({ length: 8 }, (_, place) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: they are all the same
    <Skeleton key={place} className={s.voiceToCome} />
  ));
}
