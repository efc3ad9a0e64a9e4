/**
 * Words the heading and hint for replacing a card's media by its kind, with general wording for
 * kinds other than video, audio and image.
 */
const texts: Readonly<Record<string, { title: string; hint: string }>> = {
  video: { title: '选择替换视频素材', hint: '选择或上传一段视频，将替换当前视频卡片显示的内容。' },
  audio: { title: '选择替换音频素材', hint: '选择或上传一段音频，将替换当前音频卡片播放的内容。' },
  image: { title: '选择替换图片素材', hint: '选择或上传一张图片，将替换当前图片卡片显示的内容。' },
};

const others = { title: '选择素材', hint: '选择或上传素材，将替换当前卡片显示的内容。' };

export const replaceMediaTitle = (kind: string) => (texts[kind] ?? others).title;
export const replaceMediaHint = (kind: string) => (texts[kind] ?? others).hint;
