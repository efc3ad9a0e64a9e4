/** What a card gives to those that it feeds, the run that was to renew that, or the lines by which it is fed itself. */
type SetbackPart = 'content' | 'run' | 'lines';

export type Setback = [part: SetbackPart, nodeId: string, reason: string];

export const unsavedText = '文字节点保存失败，尚未生成';
export const unsavedMedia = '使用的素材未能上传，尚未生成';
export const unsavedChange = '连线或节点的修改未能保存，尚未生成';
export const stillUploading = '使用的素材还在上传，请稍候再生成';
export const stillRunning = '使用的素材还在生成中，请稍候再生成';
export const changedSincePress = '使用的素材、文字或连线刚有改动，尚未生成，请确认后再生成';
export const changedElsewhere = '画布已在别处更新，已为你刷新';

/**
 * What has kept cards from being as the board showed them: a change that could not be saved, or one that a reading of the
 * canvas has brought. Whoever pays for what feeds a card asks for what has come since the press.
 */
export function createSetbacks(keyOf: (nodeId: string) => string) {
  const setbacks = new Map<string, { count: number; reason: string }>();
  let count = 0;
  const nameOf = (part: SetbackPart, nodeId: string) => `${part} ${keyOf(nodeId)}`;

  return {
    add(...[part, nodeId, reason]: Setback): void {
      count += 1;
      setbacks.set(nameOf(part, nodeId), { count, reason });
    },

    /** The card has got its content after all. */
    clearContent: (nodeId: string) => setbacks.delete(nameOf('content', nodeId)),

    /** Gives what tells the reason for a setback since now; '' when there was none. */
    watch(): (part: SetbackPart, nodeId: string) => string {
      const before = count;
      return (part, nodeId) => {
        const setback = setbacks.get(nameOf(part, nodeId));
        return setback && setback.count > before ? setback.reason : '';
      };
    },
  };
}

export type SetbackSince = ReturnType<ReturnType<typeof createSetbacks>['watch']>;
