/*
 * Loads the poses of one source for a component and uploads the seller's own. An upload or
 * `reload` raises `reading`, which makes the effect ask again. Results count only while the
 * component is shown and the account is still the one that opened it.
 */
import { useEffect, useRef, useState } from 'react';
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { uploadCustomPoses } from './own-poses.ts';
import { listPoseItems, type PoseLibraryItem, type PoseSource } from './pose-library-items.ts';

interface Listing {
  items: readonly PoseLibraryItem[];
  error: string;
}

/** What the library holds, for the account that opened it. It is read anew for each source and wish. */
export function usePoseLibrary(apiClient: ApiClient, source: PoseSource) {
  // Read on the first render and kept, so a later change of account makes this scope stale instead
  // of replacing it.
  const [account] = useState(currentAccountScope);
  const [listing, setListing] = useState<Listing>();
  const [uploading, setUploading] = useState(false);
  const [reading, setReading] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `reading` asks for the list once more
  useEffect(() => {
    // Belongs to one run of the effect, so a slow answer for an earlier source can't overwrite the
    // list of the next.
    let isOpen = true;
    const isWanted = () => isOpen && isAccountScopeCurrent(account);
    // Undefined means loading, and takes the former source's poses off the screen.
    setListing(undefined);
    listPoseItems(apiClient, source, () => refuseUnless(isWanted(), '账号或页面已切换')).then(
      (items) => isWanted() && setListing({ items, error: '' }),
      (error) => isWanted() && setListing({ items: [], error: messageForSeller(error, '姿势库暂时无法加载') }),
    );
    return () => {
      isOpen = false;
    };
  }, [apiClient, source, account, reading]);

  const isShown = useRef(false);
  useEffect(() => {
    // Set here and not only at the start, because strict mode runs the cleanup once and then the
    // effect again.
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);

  const isCurrent = () => isShown.current && isAccountScopeCurrent(account);

  async function upload(files: readonly File[]): Promise<void> {
    if (uploading || !isCurrent()) return;
    setUploading(true);
    try {
      await uploadCustomPoses(apiClient, files, () => refuseUnless(isCurrent(), '账号或页面已切换'));
      // Counts from the latest value, as `reading` in this closure may be out of date after the
      // upload.
      setReading((before) => before + 1);
    } catch (error) {
      if (isCurrent()) setListing({ items: [], error: messageForSeller(error, '姿势上传失败，请重试') });
    }
    setUploading(false);
  }

  return {
    items: listing?.items ?? [],
    error: listing?.error ?? '',
    isLoading: listing === undefined,
    uploading,
    upload,
    reload: () => setReading(reading + 1),
    isCurrent,
  };
}
