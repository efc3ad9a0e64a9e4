/*
 * Brings files into cards from the disk, the asset library or the history. The routes meet in
 * `bring`, which reads the file, checks its kind against the card, uploads it and writes the new
 * address into the card. `document.arrivals` holds the latest upload of a card, so an older one
 * for the same card gives up quietly. A run on the card blocks an upload at the beginning, and the
 * write is given the same condition again. `bring` tells its failures through `say` and returns
 * false, while `placeHistoryAsset` throws for its caller.
 */
import type { StoreApi } from 'zustand/vanilla';
import type { Fields } from '../../core/base/read-first.ts';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import { chooseFiles } from '../../forms/images/choose-files.ts';
import { canvasErrorText } from '../document/canvas-error-text.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import type { Arrival, CanvasDocumentBase } from '../document/document.ts';
import type { DocumentChanges } from '../document/document-changes.ts';
import { isAudioNode, isNodeRunning, nodeMediaAddress } from '../document/node-reading.ts';
import { unsavedMedia } from '../document/setbacks.ts';
import { busyCard } from '../runs/open-runs.ts';
import { doneMs, type Say } from '../workspace/say.ts';
import type { CanvasWorkspace, FlightState, ScreenState } from '../workspace/workspace.ts';
import type { CanvasUpload, uploadCanvasMedia } from './canvas-upload.ts';
import { readCanvasAssetFile } from './library-exchange.ts';

interface NodeUploadParts {
  document: CanvasDocumentBase;
  changes: DocumentChanges;
  selectArrived: (nodeId: string) => void;
  /**
   * The call begins the watch; the function it returns tells whether something else has been
   * chosen since.
   */
  watchChoice: () => () => boolean;
  screen: StoreApi<ScreenState>;
  flights: StoreApi<FlightState>;
  upload: typeof uploadCanvasMedia;
  say: Say;
  bringIntoSight: (node: CanvasNode) => void;
}

type NodeUploads = Pick<
  CanvasWorkspace,
  'uploadIntoNode' | 'pickReplacementFile' | 'openAssetPicker' | 'placeLibraryAsset' | 'placeHistoryAsset'
>;

/** Media on their way into cards. */
export function createNodeUploads(parts: NodeUploadParts): NodeUploads {
  const { document, changes, selectArrived, watchChoice, screen, flights, upload, say, bringIntoSight } = parts;
  const { isOpen } = document;
  /** The last upload: an earlier one no longer decides which card shows as uploading. */
  let lastUpload: Arrival | undefined;

  /** Of several files for one card only the one that was chosen last is wanted. */
  function beginUpload(nodeId: string) {
    // A new object for each upload: its identity tells later whether it is still the last one for
    // the card.
    const arrival = { isSaved: false };
    // Worked out once, so that setting, comparing and deleting meet the same entry even if the
    // card's id changes meanwhile.
    const key = document.keyOf(nodeId);
    const isLast = () => document.arrivals.get(key) === arrival;
    lastUpload = arrival;
    document.arrivals.set(key, arrival);
    flights.setState({ uploadingNodeId: document.currentId(nodeId) });
    return {
      arrival,
      isLast,
      // Two separate questions. If one file goes to card A and the next to card B, the end of the
      // first leaves B marked as uploading but removes A's entry. If both go to A, the end of the
      // first changes neither.
      end(): void {
        if (lastUpload === arrival) flights.setState({ uploadingNodeId: '' });
        if (isLast()) document.arrivals.delete(key);
      },
    };
  }

  /** A run fills the card, or may do so. */
  function hasOpenRun(nodeId: string): boolean {
    const id = document.currentId(nodeId);
    const node = document.nodeOf(id);
    return document.state.getState().recoveryNodeIds.has(id) || (node !== undefined && isNodeRunning(node));
  }

  // True only once the card is saved. The file comes as a function, so that it is read after the
  // checks and inside the `try`, where a failed reading becomes a message.
  async function bring(nodeId: string, readFile: () => File | Promise<File>): Promise<boolean> {
    const node = document.nodeOf(nodeId);
    // A picture in a text card would take the place of its text.
    if (!isOpen() || !node || node.type === 'markdown') return false;
    if (hasOpenRun(nodeId)) {
      say(busyCard);
      return false;
    }
    const lastRunId = () => document.state.getState().runs[document.currentId(nodeId)]?.run_id;
    // Comparing the run ids also catches a run that began and ended during the upload, when
    // `hasOpenRun` is false again.
    const runBefore = lastRunId();
    // What a run has made meanwhile was paid for.
    const isFree = () => !hasOpenRun(nodeId) && lastRunId() === runBefore;
    const { arrival, isLast, end } = beginUpload(nodeId);
    try {
      const file = await readFile();
      const kind = fileKind(file);
      // Before the upload, so a film for a picture card is refused without being sent.
      checkKind(node, kind);
      const uploaded = await upload(document.apiClient, file, () => isOpen() && isLast(), kind);
      if (!isLast()) return false;
      const payload = mediaPayload(file, kind, uploaded);
      // `isFree` goes along because a run may have come up since the first check. On an open
      // canvas a refused write counts as an error: the file is uploaded, but the card doesn't have
      // it.
      if (!(await changes.writeNodePayload(nodeId, payload, 'upload', isFree))) {
        if (!isOpen()) return false;
        throw new Error('素材上传成功，但节点未保存，请重试');
      }
      arrival.isSaved = true;
      say('素材已添加', doneMs);
      return true;
    } catch (error) {
      // Also catches the error that `upload` throws because a newer file has replaced this one.
      // The newer upload reports for itself.
      if (!isLast()) return false;
      document.setbacks.add('content', nodeId, unsavedMedia);
      say(canvasErrorText(error, '素材上传失败'));
      return false;
    } finally {
      end();
    }
  }

  const uploadIntoNode = async (nodeId: string, [file]: readonly File[]): Promise<boolean> =>
    file !== undefined && bring(nodeId, () => file);

  /** Cards that were made for an asset and didn't get it. */
  const emptyNodeIds = new Map<string, string>();

  /** What the card got meanwhile stays. */
  function emptyNodeFor({ id }: LibraryAsset): CanvasNode | undefined {
    const node = document.nodeOf(emptyNodeIds.get(id) ?? '');
    return node && !nodeMediaAddress(node) && !hasOpenRun(node.id) ? node : undefined;
  }

  async function placeHistoryAsset(asset: LibraryAsset): Promise<void> {
    // Closing is asked about first, so a step that failed for that reason is reported as canceled.
    const check = (isDone: unknown, message: string) => {
      if (!isOpen()) throw new Error('操作已取消');
      if (!isDone) throw new Error(message);
    };
    check(asset.kind === 'image' || asset.kind === 'video', '这类资产暂不支持放到画布上');
    // Begun before the first wait, so that a choice made while the file is being read counts, too.
    const hasChosenAnother = watchChoice();
    const file = await readCanvasAssetFile(asset, isOpen);
    // Somewhere from 240 to 400 across and from 160 to 320 down, so that several assets placed in
    // a row rarely cover each other exactly.
    const place = { x: 240 + Math.round(Math.random() * 160), y: 160 + Math.round(Math.random() * 160) };
    // A new try with the same asset takes the card that was left empty last time, rather than
    // adding another one.
    const node = emptyNodeFor(asset) ?? (await changes.addNode(asset.kind === 'video' ? 'video' : 'image', place));
    check(node, '素材节点未能创建');
    // `check` has already thrown in this case; the line only lets TypeScript know that there is a
    // node.
    if (!node) return;
    // Noted before the upload and forgotten after success, so a failure in between leaves the card
    // to be found by the next try.
    emptyNodeIds.set(asset.id, node.id);
    if (!hasChosenAnother()) selectArrived(node.id);
    bringIntoSight(node);
    check(await uploadIntoNode(node.id, [file]), '素材节点未能保存，请重试');
    emptyNodeIds.delete(asset.id);
  }

  return {
    uploadIntoNode,
    placeHistoryAsset,

    pickReplacementFile(nodeId) {
      const node = document.nodeOf(nodeId);
      if (!isOpen() || !node || node.type === 'markdown') return;
      // Audio is asked about first, since a card of the type "video" may be an audio card, as in
      // `checkKind`.
      const accept = isAudioNode(node) ? 'audio/*' : `${node.type}/*`;
      chooseFiles(accept, (files) => void uploadIntoNode(nodeId, files));
    },

    openAssetPicker(nodeId) {
      if (isOpen()) screen.setState({ assetPickerNodeId: nodeId });
    },

    async placeLibraryAsset(nodeId, asset) {
      if (!isOpen()) return;
      screen.setState({ assetPickerNodeId: null });
      const readFile = () =>
        readCanvasAssetFile(asset, isOpen).catch((cause) => {
          // Worded here, as `bring` would otherwise fall back to a text about a failed upload. The
          // first error is kept as the cause.
          throw new Error(canvasErrorText(cause, '资产读取失败'), { cause });
        });
      await bring(nodeId, readFile);
    },
  };
}

type FileKind = 'image' | 'video' | 'audio';

/**
 * Goes by the MIME type and looks at the ending only when the type says nothing. `clip.MOV`
 * without a type is a video, and `a.mp3` as application/octet-stream is audio. Whatever is left
 * counts as an image, so that is no proof of a picture.
 */
function fileKind({ type, name }: File): FileKind {
  const isUnnamed = type === '' || type === 'application/octet-stream';
  if (type.startsWith('video/') || (isUnnamed && /\.(?:mp4|mov|webm|m4v)$/i.test(name))) return 'video';
  return type.startsWith('audio/') || (isUnnamed && /\.(?:mp3|wav|m4a|aac)$/i.test(name)) ? 'audio' : 'image';
}

function checkKind(node: CanvasNode, kind: FileKind): void {
  if (node.type === 'image' && kind !== 'image') throw new Error('图片节点仅支持上传图片文件');
  if (node.type === 'video' && !isAudioNode(node) && kind !== 'video') throw new Error('视频节点仅支持上传视频文件');
}

/**
 * Audio is stored under the type "video" and told apart by `media_type`, which stands at the top
 * and again in `attributes`. An mp3 thus gets `asset_type` "video" and `media_type` "audio".
 */
function mediaPayload({ name, type, size }: File, kind: FileKind, uploaded: CanvasUpload): Fields {
  const { url, assetId, durationSeconds } = uploaded;
  const assetType = kind === 'image' ? 'image' : 'video';
  // Spreading `false` adds nothing, so without a duration the field is absent in both places.
  const length = durationSeconds !== undefined && { duration_seconds: durationSeconds };
  return {
    type: assetType,
    asset_type: assetType,
    media_type: kind,
    preview_url: url,
    download_url: url,
    ...(assetId && { asset_id: assetId }),
    ...length,
    file_name: name,
    mime_type: type || 'application/octet-stream',
    attributes: { size, ...length, ...(kind === 'audio' && { media_type: 'audio' }) },
  };
}
