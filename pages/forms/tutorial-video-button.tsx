import { CirclePlay } from 'lucide-react';
import { useState } from 'react';
import { Button, Viewer } from '../ui/index.ts';
import { tutorialVideoForPage } from './tutorial-videos.ts';

/** Plays the film that shows how a page is used. Pages without one get nothing. */
export function TutorialVideoButton({ page }: { page: string }) {
  const [isOpen, setOpen] = useState(false);
  const tutorial = tutorialVideoForPage(page);
  if (!tutorial) return null;
  return (
    <>
      <Button size="s" icon={CirclePlay} onClick={() => setOpen(true)}>
        使用教程
      </Button>
      {isOpen && (
        <Viewer
          label="使用教程"
          title={tutorial.title}
          note="教程视频可直接播放，按 Esc 或关闭按钮退出。"
          onClose={() => setOpen(false)}
        >
          {/* biome-ignore lint/a11y/useMediaCaption: it has no speech */}
          <video src={tutorial.file} controls autoPlay />
        </Viewer>
      )}
    </>
  );
}
