import { useEffect, useState } from 'react';
import type { ApiClient } from '../core/api/client/create-client.ts';

type PermissionsClient = Pick<ApiClient, 'fetchFeaturePermissions'>;

/** The service's switches for this account; null until they are known, after a failure and while not enabled. */
export function useFeaturePermissions(client: PermissionsClient, enabled = true): unknown {
  const [loaded, setLoaded] = useState<{ client: PermissionsClient; reply: unknown }>();
  const isLoaded = loaded?.client === client;

  useEffect(() => {
    if (!enabled || isLoaded) return undefined;
    let isWanted = true;
    client.fetchFeaturePermissions().then(
      (reply) => {
        if (isWanted) setLoaded({ client, reply });
      },
      () => {},
    );
    return () => {
      isWanted = false;
    };
  }, [client, enabled, isLoaded]);

  return enabled && isLoaded ? loaded.reply : null;
}
