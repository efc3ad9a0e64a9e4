import { useEffect } from 'react';
import { taskStoreChangeEvent } from '../core/tasks/store/task-store.ts';
import { VideoCreation, type VideoCreationProps } from './create/video-creation.tsx';
import { MotionTransfer } from './motion/motion-transfer.tsx';
import { pendingFilms } from './pending-films.ts';

type VideoStudioPageProps = VideoCreationProps & { mode: 'general' | 'motionTransfer' };

/** Films from a few words, or from the motion of another film. */
export function VideoStudioPage({ mode, ...inputs }: VideoStudioPageProps) {
  const { businessMode } = inputs;
  useEffect(() => {
    const tidy = () => {
      try {
        pendingFilms.tidy(businessMode);
      } catch {
        // A list that can't be read stays as it is. The next order says so.
      }
    };
    tidy();
    window.addEventListener(taskStoreChangeEvent, tidy);
    return () => window.removeEventListener(taskStoreChangeEvent, tidy);
  }, [businessMode]);
  return mode === 'motionTransfer' ? <MotionTransfer {...inputs} /> : <VideoCreation {...inputs} />;
}
