/** For whom a piece of the collector's work was begun. */
export interface HotCollectorSessionSnapshot {
  readonly token: string;
  readonly generation: number;
  /** The extension that asked for the work, once it has been let in. */
  readonly origin?: string;
}

export interface CollectorSession {
  /** Takes the access token that the page hands over; anything but a text signs out. */
  handOver(accessToken: unknown): void;
  captureHotCollectorSession(): HotCollectorSessionSnapshot;
  /** False once another token came, the same one came again, or the extension's pairing was revoked. */
  isHotCollectorSessionCurrent(snapshot: HotCollectorSessionSnapshot): boolean;
  /** Called around each wait, so that work begun for one account never ends under another. */
  assertHotCollectorSessionCurrent(snapshot: HotCollectorSessionSnapshot): void;
}

export const sessionChanged = '采集账号或扩展配对已变更，请重新发起操作';

/** The token lives in memory only. */
export function createCollectorSession(pairedOrigins: ReadonlySet<string>): CollectorSession {
  let hotCollectorBridgeToken = '';
  let hotCollectorBridgeSessionGeneration = 0;

  const isHotCollectorSessionCurrent = (snapshot: HotCollectorSessionSnapshot) =>
    snapshot.token === hotCollectorBridgeToken &&
    snapshot.generation === hotCollectorBridgeSessionGeneration &&
    (snapshot.origin === undefined || pairedOrigins.has(snapshot.origin));

  return {
    handOver(accessToken) {
      hotCollectorBridgeToken = typeof accessToken === 'string' ? accessToken : '';
      hotCollectorBridgeSessionGeneration += 1;
    },
    captureHotCollectorSession: () => ({
      token: hotCollectorBridgeToken,
      generation: hotCollectorBridgeSessionGeneration,
    }),
    isHotCollectorSessionCurrent,
    assertHotCollectorSessionCurrent(snapshot) {
      if (!isHotCollectorSessionCurrent(snapshot)) throw new Error(sessionChanged);
    },
  };
}

export const hotCollectorCloudChunkSize = 450;

/** What every reply of the collector says about how it stores. */
const bridgeLocalFields = {
  storage_mode: 'local',
  max_items_per_batch: null,
  cloud_chunk_size: hotCollectorCloudChunkSize,
} as const;

export const withBridgeLocalFields = <Fields extends object>(fields: Fields): Fields & typeof bridgeLocalFields => ({
  ...fields,
  ...bridgeLocalFields,
});
