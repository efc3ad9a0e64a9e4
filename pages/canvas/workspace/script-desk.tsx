/*
 * Shows the director desk while the screen's text work is in assist mode and there is a session.
 * The text of that work seeds the prompt, applying hands the script to placeScript for the same
 * card, and closing clears textWork, which takes the desk away.
 */
import type { ComponentProps } from 'react';
import { DirectorDesk } from '../../video/index.ts';
import { useCanvas, useScreen } from './open-canvas.tsx';

export type ScriptDeskProps = Pick<ComponentProps<typeof DirectorDesk>, 'apiClient' | 'session' | 'onTaskSettled'>;

/**
 * Counted in code points, because the spread splits the text that way: an emoji of two UTF-16
 * units counts once and isn't cut in half.
 */
const longestPrompt = 500;

/** The director desk, for the video card whose script is to be written. */
export function ScriptDesk(props: ScriptDeskProps) {
  const canvas = useCanvas();
  const textWork = useScreen((state) => state.textWork);
  if (textWork?.mode !== 'assist' || !props.session) return null;
  return (
    <DirectorDesk
      {...props}
      key={textWork.nodeId}
      open
      businessMode={canvas.businessMode}
      initialPrompt={[...textWork.text].slice(0, longestPrompt).join('')}
      initialImageRefs={[]}
      durationSeconds={15}
      aspectRatio="16:9"
      resolution="1080p"
      initialGenerateAudio={false}
      onApply={(scriptText, imageRefs, settings) =>
        void canvas.placeScript(textWork.nodeId, { scriptText, imageRefs, settings })
      }
      onClose={() => canvas.screen.setState({ textWork: null })}
    />
  );
}
