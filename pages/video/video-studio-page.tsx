import { VideoCreation, type VideoCreationProps } from './create/video-creation.tsx';
import { MotionTransfer } from './motion/motion-transfer.tsx';

type VideoStudioPageProps = VideoCreationProps & { mode: 'general' | 'motionTransfer' };

/** Films from a few words, or from the motion of another film. */
export function VideoStudioPage({ mode, ...inputs }: VideoStudioPageProps) {
  return mode === 'motionTransfer' ? <MotionTransfer {...inputs} /> : <VideoCreation {...inputs} />;
}
