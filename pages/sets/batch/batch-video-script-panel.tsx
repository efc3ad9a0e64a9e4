/*
 * Lets the seller choose how many films to make and write a script for each. Count and scripts
 * belong to the parent; a change of text is reported with its place, so that the parent can put it
 * into its own list.
 */
import { SectionHead, Select, TextArea } from '../../ui/index.ts';
import s from './batch-page.module.css';
import { mostScripts, scriptName, shownScripts } from './video-lines.ts';

type BatchVideoScriptPanelProps = {
  count: number;
  scripts: readonly string[];
  onCountChange: (count: number) => void;
  onScriptChange: (place: number, script: string) => void;
};

/**
 * The choices run from 1 to `mostScripts`, the same range to which `readBatchSettings` confines a
 * saved count.
 */
const counts = Array.from({ length: mostScripts }, (_, index) => index + 1);

/** One script for each film. */
export function BatchVideoScriptPanel({ count, scripts, onCountChange, onScriptChange }: BatchVideoScriptPanelProps) {
  // The index among these is passed on as the place of the script.
  const shown = shownScripts(scripts, count);
  return (
    <>
      <SectionHead
        title="视频脚本任务"
        end={
          <span className={s.count} title="选择要生成的视频数量，并为每个视频填写独立脚本文案。">
            任务数量
            <Select aria-label="任务数量" size="s" value={count} options={counts} onChange={onCountChange} />
          </span>
        }
      />
      {shown.map((script, index) => (
        <TextArea
          key={scriptName(index)}
          label={scriptName(index)}
          note={script.trim() ? '已填写脚本' : '等待填写'}
          rows={4}
          value={script}
          placeholder="填写这个视频的脚本文案，例如开场、动作、镜头、卖点和结尾方式"
          onChange={(text) => onScriptChange(index, text)}
        />
      ))}
    </>
  );
}
