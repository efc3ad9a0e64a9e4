/*
 * Turns the media of cards into files, library assets or the cover of the canvas, and opens the
 * preview. For saving, cards become assets through `canvasNodeAsset`, and those without a usable
 * picture or video drop out. The exchange functions do the work, and the outcome is told through
 * `say`. Flags in `flights` keep a second saving of cards or a second cover change from starting
 * while one is under way, and they are cleared even after a failure.
 */
import type { StoreApi } from 'zustand/vanilla';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { pressedSave } from '../../core/tasks/saving/save-press.ts';
import type { LibraryAsset } from '../../forms/assets/library-asset.ts';
import { canvasErrorText } from '../document/canvas-error-text.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import type { LayoutSaving } from '../document/layout-saving.ts';
import { nodeMediaAddress } from '../document/node-reading.ts';
import { doneMs, type Say } from '../workspace/say.ts';
import type { CanvasWorkspace, FlightState, ScreenState } from '../workspace/workspace.ts';
import { type Downloads, downloadCanvasAssets, saveCanvasAssetToLibrary } from './library-exchange.ts';
import { canvasNodeAsset } from './node-asset.ts';

interface NodeExportParts {
  document: CanvasDocumentBase;
  layout: LayoutSaving;
  screen: StoreApi<ScreenState>;
  flights: StoreApi<FlightState>;
  say: Say;
  businessMode: BusinessMode;
  /**
   * A function, so each download asks for the folder anew.
   */
  outputDir: () => string;
}

type NodeExports = Pick<
  CanvasWorkspace,
  'saveNodeMedia' | 'downloadHistoryAssets' | 'setCanvasCoverNode' | 'showMediaPreview'
>;

/** What becomes of the media of the cards: files, assets of the library, the cover of the canvas. */
export function createNodeExports(parts: NodeExportParts): NodeExports {
  const { document, layout, screen, flights, say, businessMode, outputDir } = parts;
  const { isOpen } = document;

  /** Says where the files lie. */
  async function download(assets: readonly LibraryAsset[], isWanted = isOpen): Promise<Downloads> {
    const canvas = { page: 'canvas', businessMode, outputDir: outputDir() };
    const downloads = await downloadCanvasAssets(assets, canvas, pressedSave(document.apiClient), isWanted);
    const count = assets.length - downloads.failedAssetIds.length;
    // After a cancel the count would include assets that were never reached, so nothing is
    // announced.
    if (!downloads.canceled && count > 0) say(`已保存 ${count} 项到本地输出目录`, doneMs);
    return downloads;
  }

  async function saveToFolder(assets: readonly LibraryAsset[]): Promise<void> {
    const { message } = await download(assets);
    // With three assets and one failure, `download` has already announced two saved files, and the
    // reason for the third follows here.
    if (message) say(message);
  }

  async function saveToLibrary(assets: readonly LibraryAsset[]): Promise<void> {
    const failures: string[] = [];
    for (const asset of assets) {
      try {
        await saveCanvasAssetToLibrary(asset, isOpen);
      } catch (error) {
        // After closing, an error may just be the stopped work, so no summary is given.
        if (!isOpen()) return;
        failures.push(`${asset.name}：${canvasErrorText(error, '保存失败')}`);
      }
    }
    const count = assets.length - failures.length;
    if (failures.length > 0) say(`已保存 ${count} 项；${failures.join('；')}`);
    else say(`已存入资产库，共 ${count} 项`, doneMs);
  }

  return {
    async saveNodeMedia(nodes, to) {
      // One flag for both targets: while files are being downloaded, saving to the library is
      // refused as well.
      if (!isOpen() || flights.getState().savingMedia) return;
      const assets = nodes.flatMap((node) => canvasNodeAsset(node) ?? []);
      if (assets.length === 0) {
        say('请选择已有结果的图片或视频节点');
        return;
      }
      flights.setState({ savingMedia: to });
      try {
        await (to === 'download' ? saveToFolder(assets) : saveToLibrary(assets));
      } finally {
        flights.setState({ savingMedia: null });
      }
    },

    // The caller can call this off although the canvas stays open. It doesn't touch `savingMedia`,
    // so it may run beside a saving of cards.
    downloadHistoryAssets: (assets, isStillWanted) => download(assets, () => isOpen() && isStillWanted()),

    async setCanvasCoverNode(node) {
      if (!isOpen() || flights.getState().settingCover || !canvasNodeAsset(node)) return;
      flights.setState({ settingCover: true });
      try {
        // The layout has to be saved before the cover is set; if that fails, the cover stays as it
        // was.
        if (!(await layout.flushLayout())) return;
        await document.turn(async () => {
          // Looked up inside the turn and not before it, as the card may have got another id
          // during the wait.
          const id = document.currentId(node.id);
          if (document.isWanted()) await document.apiClient.setCanvasCover(document.canvasId, id);
        });
        await document.reload();
        say('已设为画布封面', doneMs);
      } catch (error) {
        say(canvasErrorText(error, '设置封面失败'));
      } finally {
        flights.setState({ settingCover: false });
      }
    },

    showMediaPreview(node) {
      const url = nodeMediaAddress(node);
      if (url) screen.setState({ preview: { url, kind: node.type === 'video' ? 'video' : 'image' } });
    },
  };
}
