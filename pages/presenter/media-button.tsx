import { Download, ExternalLink } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../ui/index.ts';
import { openOrSaveMedia, resolveMediaAddress } from './media.ts';

interface MediaButtonProps {
  label: string;
  address: string;
  accessToken: string | undefined;
  /** Under which it is saved; without `save` the file is opened. */
  fileName: string;
  save?: boolean;
  /** Tells the card why nothing came; '' with every new try. */
  onFailure: (text: string) => void;
}

/** Fetches a file of a task for the seller. */
export function MediaButton({ label, address, accessToken, fileName, save, onFailure }: MediaButtonProps) {
  const [isWorking, setWorking] = useState(false);

  async function run() {
    setWorking(true);
    onFailure('');
    try {
      await openOrSaveMedia(address, accessToken, fileName, save ? 'save' : 'open');
    } catch {
      onFailure('媒体文件暂不可用，请稍后重试。');
    } finally {
      setWorking(false);
    }
  }

  return (
    <Button
      kind="quiet"
      size="xs"
      icon={save ? Download : ExternalLink}
      busy={isWorking && label}
      disabled={!resolveMediaAddress(address)}
      onClick={run}
    >
      {label}
    </Button>
  );
}
