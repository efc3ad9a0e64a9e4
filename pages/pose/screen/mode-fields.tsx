/*
 * Draws the fields that decide how a pose is chosen and for which photos. ModeFields picks the
 * parts by mode: the folder card and the switch between single photo and folder for images, the
 * word bank for text. ModeChoice turns the availability of the modes into disabled options and a
 * line of notes with a button to check again. Mode, availability and prompt live in the view and
 * change through work; only WordBank has state of its own.
 */
import { useState } from 'react';
import { Button, LinkButton, Segmented } from '../../ui/index.ts';
import { type ModeAvailability, poseModes } from '../workspace/pose-view.ts';
import { FolderCard } from './folder-card.tsx';
import s from './settings.module.css';
import type { PoseParts } from './task-cards.tsx';
import { poseWordBank, type WordCategory, withPhrase } from './word-bank.ts';

/**
 * The states available and checking have no entry, so a mode in either of them is left out of the
 * line of closed modes.
 */
const closedNotes: Partial<Record<ModeAvailability, string>> = { unavailable: '（暂未开放）', error: '（暂不可用）' };

const photoSources = [
  { value: 'single', label: '单张模特图' },
  { value: 'folder', label: '文件夹批量' },
] as const;

/** How the pose is chosen, and for which photos. */
export function ModeFields({ work, view }: PoseParts) {
  const { mode, folderMode, busy } = view;
  // The flag folderMode is separate from the mode, so it counts only together with the image mode.
  const isFolder = mode === 'image' && folderMode;
  return (
    <>
      {isFolder && <FolderCard work={work} view={view} />}
      <ModeChoice work={work} view={view} />
      {mode === 'image' && (
        <Segmented
          aria-label="模特图来源"
          value={folderMode ? 'folder' : 'single'}
          options={photoSources}
          onChange={(source) => work.setFolderMode(source === 'folder')}
          disabled={busy}
        />
      )}
      {mode === 'text' && <WordBank work={work} view={view} />}
    </>
  );
}

function ModeChoice({ work, view: { mode, modeAvailability, busy } }: PoseParts) {
  // The image entry stands after the spread and so overrides whatever modeAvailability holds for
  // it: this mode is never shown as closed.
  const availability = { ...modeAvailability, image: 'available' } as const;
  // An empty array drops a mode without a note, and one in the state error yields its label
  // followed by （暂不可用）. If nothing is collected, the button for checking again is absent too.
  const closed = poseModes.flatMap(({ value, label }) => {
    const note = closedNotes[availability[value]];
    return note ? [label + note] : [];
  });
  return (
    <>
      <Segmented
        aria-label="换姿模式"
        value={mode}
        options={poseModes.map((option) => {
          // A mode that is still being checked is disabled like a closed one; only the title tells
          // the two apart here.
          const isOpen = availability[option.value] === 'available';
          const isChecking = availability[option.value] === 'checking';
          return { ...option, disabled: !isOpen, ...(isChecking && { title: `${option.label}（检查中）` }) };
        })}
        onChange={work.selectMode}
        disabled={busy}
      />
      {closed.length > 0 && (
        <p className={`hint ${s.line}`}>
          {closed.join('、')}
          <LinkButton disabled={busy} onClick={() => void work.checkModes()}>
            重新检查模式
          </LinkButton>
        </p>
      )}
    </>
  );
}

/** Phrases that the seller can put into the prompt. */
function WordBank({ work, view: { textPrompt, busy } }: PoseParts) {
  // Open state and category are kept apart, so closing the bank and opening it again returns to
  // the same category. Leaving the text mode unmounts the bank and resets both.
  const [isOpen, setOpen] = useState(false);
  const [category, setCategory] = useState<WordCategory>('人物');
  const categories = Object.keys(poseWordBank) as WordCategory[];
  return (
    <div className={s.words}>
      <div className={s.line}>
        {isOpen ? (
          <Segmented aria-label="词库分类" size="s" value={category} options={categories} onChange={setCategory} />
        ) : (
          <span />
        )}
        <Button kind="quiet" size="xs" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          词库
        </Button>
      </div>
      {isOpen && (
        <section aria-label="词库" className={s.phrases}>
          {poseWordBank[category].map((phrase) => (
            <Button
              key={phrase}
              size="xs"
              disabled={busy}
              onClick={() => work.changeTextPrompt(withPhrase(textPrompt, phrase))}
            >
              {phrase}
            </Button>
          ))}
        </section>
      )}
    </div>
  );
}
