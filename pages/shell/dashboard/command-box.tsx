/*
 * Takes a wish in the seller's words and opens the page that dashboardCommandTarget finds for it,
 * on Enter or on the button. The text stays in the field afterwards.
 */
import { Search } from 'lucide-react';
import { useState } from 'react';
import { Button, Icon, onEnter } from '../../ui/index.ts';
import type { PageInputs } from '../navigation/page-inputs.ts';
import { dashboardCommandTarget } from './command-target.ts';
import s from './dashboard.module.css';

/** Opens the page that fits what the seller types. */
export function CommandBox({ onNavigate, pageCalled }: Pick<PageInputs, 'onNavigate' | 'pageCalled'>) {
  const [text, setText] = useState('');
  const open = () => {
    // For 做口播视频 the rule with 口播 comes before the one with 视频, so this gives content_agent.
    const page = dashboardCommandTarget(text, pageCalled);
    // Only blank text gives undefined and opens nothing; a wish that fits no rule and no page name
    // ends at task_center.
    if (page) onNavigate(page);
  };
  return (
    <div className={s.command}>
      <Icon of={Search} />
      <input
        aria-label="命令输入"
        placeholder="例如：我要做主图 / 做口播视频 / 写小红书笔记"
        value={text}
        onChange={(event) => setText(event.currentTarget.value)}
        onKeyDown={onEnter(open)}
      />
      <Button kind="primary" onClick={open}>
        打开对应工作区
      </Button>
    </div>
  );
}
