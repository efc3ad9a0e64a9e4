import { Picture } from '../../ui/index.ts';
import type { ToolMedium } from './tool-media.ts';

type AgentMediaThumbProps = {
  asset: Pick<ToolMedium, 'name' | 'kind' | 'url'>;
  /** Small ones fill their frame. */
  fill?: boolean;
  selected?: boolean;
  onOpen?: () => void;
  className?: string | undefined;
};

/** A picture, or a video that stands still. */
export function AgentMediaThumb({ asset: { name, kind, url }, ...rest }: AgentMediaThumbProps) {
  if (kind === 'image') return <Picture {...rest} src={url} alt={name} />;
  return (
    <Picture {...rest} alt={name}>
      <video src={url} muted playsInline preload="metadata" aria-label={name} />
    </Picture>
  );
}
