/*
 * Shows a short list of workspace rules, chosen by page, with general ones for a page that has no
 * list of its own.
 */
import s from './rule-box.module.css';

/**
 * The text of a rule is also its React key, so no list may hold the same sentence twice.
 */
const rules: Partial<Record<string, readonly string[]>> = {
  detail: ['一次生成 9 张详情页方案。', '每张详情页方案可填写不同提示词。', '结果生成后进入本地调整确认。'],
  video: ['参考图可多选。', '选择视频模型和画面比例。', '不指定生成时长，结果可在本地预览。'],
  buyer_show: ['商品图必填，买家秀参考图选填。', '一次生成 4 张买家秀方案。', '生成真实用户手机随手拍风格。'],
  product: ['一次生成四张主图方案。', '每张主图方案可填写不同提示词。', '结果生成后进入本地调整确认。'],
};
const generalRules = ['当前工作区只显示相关素材和参数。', '生成结果需要确认后保存。'];

/** What a seller must know before the first run in a workspace. */
export function RuleBox({ page }: { page: string }) {
  return (
    <section className={s.rules}>
      <h3>工作区规则</h3>
      {(rules[page] ?? generalRules).map((rule) => (
        <p key={rule}>- {rule}</p>
      ))}
    </section>
  );
}
