import { useEffect, useState } from 'react';
import { publicApi } from '../../core/api/client/public-api.ts';
import { clientVersion } from '../../core/base/client-constants.ts';
import { type AppVersion, shouldShowAppUpdate, skipAppUpdate } from './app-version.ts';

/** The newer version that the user is to hear of, asked for once per start; undefined when there is none. */
export function useAppUpdate() {
  const [version, setVersion] = useState<AppVersion>();

  useEffect(() => {
    publicApi.checkAppVersion(clientVersion).then(
      (reply) => {
        if (shouldShowAppUpdate(reply)) setVersion(reply);
      },
      () => {},
    );
  }, []);

  const close = () => setVersion(undefined);
  return {
    version,
    close,
    skip() {
      if (version) skipAppUpdate(version);
      close();
    },
  };
}
