/*
 * Has the lookup answer with the VPN address for the media host's name, and expects the download
 * to fail, at its single attempt, on the self-signed certificate of the server that it reaches.
 */
import { expect, test } from 'vitest';
import { fetchPublicHttpAsset } from '../../host/download/fetch-public-asset.ts';
import { vpnAddress } from '../../host/download/public-server.fixture.ts';
import { mediaHost, startService } from '../../service/service.ts';

test('the address that a VPN program gives a name leads only to who can prove that name', async () => {
  const stranger = await startService();
  const download = fetchPublicHttpAsset(`https://${mediaHost}:${stranger.port}/`, {
    lookup: async () => [{ address: vpnAddress, family: 4 }],
    attempts: 1,
  });
  await expect(download).rejects.toMatchObject({ code: 'DEPTH_ZERO_SELF_SIGNED_CERT' });
  await stranger.stop();
});
