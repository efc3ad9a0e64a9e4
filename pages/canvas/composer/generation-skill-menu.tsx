/*
 * Draws a button that opens a popover holding one fixed line of text; `kind` only changes the
 * button's label, and nothing here starts a generation.
 */
import { WandSparkles } from 'lucide-react';
import { IconButton, Popover } from '../../ui/index.ts';
import s from './composer.module.css';

/** The service offers no skills yet. */
export function GenerationSkillMenu({ kind, disabled }: { kind: '图片' | '视频'; disabled: boolean }) {
  return (
    <Popover
      label="生成技能"
      align="end"
      trigger={<IconButton icon={WandSparkles} label={`选择${kind}生成技能`} size="xs" disabled={disabled} />}
    >
      <p className={s.skills}>暂无已接入的生成技能</p>
    </Popover>
  );
}
