/*
 * Crosses a list of button looks with a list of states in a table, so that each look stands beside
 * itself in every state. A last table row puts an icon button through the same states, and a line
 * below shows the sizes and the text link. Both lists pair a label with the props to spread, so a
 * new entry adds a row or a column and leaves the table code alone.
 */
import { RefreshCw } from 'lucide-react';
import { Button, type ButtonProps, IconButton, LinkButton } from '../ui/index.ts';
import s from './gallery.module.css';
import { Line, Row } from './row.tsx';

/**
 * The label is heading, button text and React key at once, so it must be unique within the list.
 */
const kinds: [string, ButtonProps][] = [
  ['普通', {}],
  ['主要', { kind: 'primary' }],
  ['生成', { kind: 'spend' }],
  ['安静', { kind: 'quiet' }],
  ['删除', { danger: true }],
  ['确认删除', { kind: 'primary', danger: true }],
  ['安静删除', { kind: 'quiet', danger: true }],
];

/**
 * `disabled` and `busy` are real props. Hover, press and focus are only an attribute, which shows
 * nothing until `copyStateRules` has added matching rules to the style sheets.
 */
const states: [string, Pick<ButtonProps, 'disabled' | 'busy'> & { 'data-forced'?: string }][] = [
  ['平常', {}],
  ['悬停', { 'data-forced': 'hover' }],
  ['按下', { 'data-forced': 'active' }],
  ['键盘焦点', { 'data-forced': 'focus-visible' }],
  ['停用', { disabled: true }],
  ['进行中', { busy: '处理中' }],
];

export function Actions() {
  return (
    <Row title="按钮" rule="每个区域最多一个主要按钮。黄色只给会扣点的操作。">
      <table className={s.states}>
        <thead>
          <tr>
            <th />
            {states.map(([state]) => (
              <th key={state}>{state}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {kinds.map(([kind, look]) => (
            <tr key={kind}>
              <th>{kind}</th>
              {states.map(([state, props]) => (
                <td key={state}>
                  <Button {...look} {...props}>
                    {kind}
                  </Button>
                </td>
              ))}
            </tr>
          ))}
          <tr>
            <th>图标</th>
            {states.map(([state, props]) => (
              <td key={state}>
                <IconButton icon={RefreshCw} label="刷新" {...props} />
              </td>
            ))}
          </tr>
        </tbody>
      </table>
      <Line>
        <Button kind="spend" size="l">
          立即生成图片
        </Button>
        <Button kind="primary" size="l">
          登录
        </Button>
        <Button icon={RefreshCw}>默认 32</Button>
        <Button size="s">工具栏 28</Button>
        <Button size="xs">表格 24</Button>
        <LinkButton>文字链接</LinkButton>
      </Line>
    </Row>
  );
}
