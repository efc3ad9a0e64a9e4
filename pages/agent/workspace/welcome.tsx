/*
 * Greets the reader of an empty conversation and offers a few opening texts. A press only hands
 * the text to `onStart`; nothing is sent from here. The preview differs in the last line alone.
 */
import { Button } from '../../ui/index.ts';
import s from './welcome.module.css';

/**
 * Each text is also the key of its button, so no two may be alike.
 */
const starters = ['帮我规划一组服装品牌图', '保持同一位模特，换上这件衣服', '延续上一次的风格，再做一版'];

/** What stands in a conversation that has no message yet. */
export function Welcome({ isPreview, onStart }: { isPreview: boolean; onStart: (text: string) => void }) {
  return (
    <section className={s.welcome}>
      <p className="muted">从一个想法开始，接着创作</p>
      <h2>这次，我们做点什么？</h2>
      <p>告诉我你的想法，或先放入图片和视频。</p>
      <p>你的要求、素材和每一步结果，都会留在这段对话里。</p>
      <div className={s.starters}>
        {starters.map((text) => (
          <Button key={text} onClick={() => onStart(text)}>
            {text}
          </Button>
        ))}
      </div>
      <p className="hint">
        {isPreview ? '交互预览：创作对话 · 图片生成 · 基于图片继续修改' : '创作对话 · 图片与视频 · 延续素材继续创作'}
      </p>
    </section>
  );
}
