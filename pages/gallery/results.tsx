/*
 * Renders a gallery section that shows statuses, messages, progress, task cards, a table with its
 * pager, tabs, and empty or loading places. The contents are sample data written in place, and the
 * pictures come from the bundled set. Results holds three independent state values, which let the
 * pager and the two tab bars answer clicks, and the table rows don't depend on them. Each group
 * sits in a Row that states the rule for its use, and Line sets small controls side by side.
 */
import { Clock, Image, ImageOff } from 'lucide-react';
import { useState } from 'react';
import {
  Badge,
  Button,
  Card,
  CardStage,
  Count,
  Empty,
  Facts,
  Message,
  OlderButton,
  Pager,
  Path,
  Picture,
  PictureGrid,
  Points,
  Progress,
  Skeleton,
  Steps,
  Table,
  Tabs,
  Wall,
} from '../ui/index.ts';
import { Forced } from './forced-states.tsx';
import s from './gallery.module.css';
import { picture } from './pictures.ts';
import { Line, Row } from './row.tsx';

/**
 * Rows of the sample table. The name serves as the row key, so two tasks must not share one.
 * Points are text because a cell may hold '-' or 未扣点 instead of a number. That last wording also
 * decides the selection: isSelected compares against it, so the third row is the one shown as
 * selected, and rewording it there alone would leave no row selected.
 */
const tasks = [
  { name: '墨绿保温杯 主图', badge: <Badge state="done">已完成</Badge>, time: '2026/3/18 14:30', points: '4' },
  { name: '复古红帆布鞋', badge: <Badge state="run">处理中</Badge>, time: '2026/3/18 14:31', points: '-' },
  { name: '红色小羊皮手提包', badge: <Badge state="fail">失败</Badge>, time: '2026/3/18 14:32', points: '未扣点' },
  { name: '云朵台灯', badge: <Badge state="done">已完成</Badge>, time: '2026/3/18 14:33', points: '1' },
  { name: '陶瓷水壶', badge: <Badge state="done">已完成</Badge>, time: '2026/3/18 14:34', points: '1' },
];

/**
 * The order matters, because two cards share this list. The finished card takes all three buttons,
 * while the card whose saving failed takes slice(1), which leaves 重新保存 and 打开目录. The word is also
 * the React key, so the words must differ.
 */
const cardActions = ['查看', '重新保存', '打开目录'].map((word) => (
  <Button key={word} kind="quiet" size="xs">
    {word}
  </Button>
));

/**
 * The hovered card is picked by position: 'li:nth-child(3)' is given the hover state, so a card
 * inserted before the third one changes which sample appears hovered. The picture names used here,
 * such as 'kettle' and 'stool', must match files in the pictures folder, since a missing one gives
 * an undefined src.
 */
export function Results() {
  // Moves the pager alone: the table gets the same five tasks on whatever page is chosen. The 9
  // pages and the text 共 128 条 are written separately, so changing one doesn't update the other.
  const [page, setPage] = useState(1);
  // Must equal the value of one of the tab options. A plain string option is its own value, while
  // the disabled one is an object whose value 'x' differs from its label 停用.
  const [tab, setTab] = useState('全部');
  // Starts on the second of three steps, so the numbered tabs show one step before the current one
  // and one after it. The text has to match its option exactly.
  const [step, setStep] = useState('白底图参数');
  // Given to the finished card as both onOpen and onClose. A click reaches a real handler, yet the
  // sample stays as it is.
  const nothing = () => undefined;
  // A Progress with a value shows a known share, as with 62 and 78. Without a value or state it
  // stands for work of unknown length, which is why the queued card has a bare one. In the first
  // Steps list the last step has neither state nor note, as it hasn't been reached.
  return (
    <>
      <Row title="状态" rule="颜色、图形、文字三者都说同一件事。">
        <Line>
          <Badge state="idle">等待中</Badge>
          <Badge state="run">生成中</Badge>
          <Badge state="wait">等待继续生成</Badge>
          <Badge state="done">已完成</Badge>
          <Badge state="fail">保存失败</Badge>
          <Badge state="cancelled">已取消</Badge>
          <Badge state="none">-</Badge>
          <Badge state="done" bare>
            生成完成
          </Badge>
          <Badge state="run" bare>
            生成中
          </Badge>
          <Points>1286.5 点</Points>
          <Count>9+</Count>
          <Count label="工单有新回复" />
        </Line>
        <div className={s.two}>
          <Message tone="info" busy>
            服务端连接波动，正在重试（2/5）
          </Message>
          <Message tone="success">已保存 4 张到 D:\素材\Pelorin</Message>
          <Message tone="warning" action={<Button size="xs">继续生成</Button>}>
            价格已更新，请核对后继续生成
          </Message>
          <Message tone="danger">网络连接失败，请检查网络后重试</Message>
          <Message>任务队列已刷新</Message>
          <Message tone="danger" bare>
            账号或密码错误
          </Message>
        </div>
      </Row>
      <Row title="进度" rule="不知道还要多久时不写百分比。">
        <div className={s.three}>
          <div className={s.stack}>
            <span className="hint">进行 62%</span>
            <Progress value={62} />
            <span className="hint">不定</span>
            <Progress />
            <span className="hint">完成</span>
            <Progress state="done" />
            <span className="hint">失败</span>
            <Progress state="fail" large />
          </div>
          <Steps
            steps={[
              { label: '读取素材', note: '已读取 3 张', state: 'done' },
              { label: '上传素材', note: '已上传 3 张', state: 'done' },
              { label: '生成图片', note: '正在匹配商品结构与画面布局 78%', state: 'run' },
              { label: '保存结果' },
            ]}
          />
          <Steps
            steps={[
              { label: '生成图片', state: 'done' },
              { label: '保存结果', note: '目标文件夹不可写入，请重新选择保存目录', state: 'fail' },
            ]}
          />
        </div>
      </Row>
      <Row title="任务卡片" rule="完成的图片不加底色；需要处理的一直显示操作。">
        <Forced parts={{ 'li:nth-child(3)': 'hover' }}>
          <Wall>
            <Card
              picture={<CardStage icon={Clock}>排队中</CardStage>}
              progress={<Progress />}
              title="图片生成"
              badge={
                <Badge state="run" bare>
                  排队中
                </Badge>
              }
            />
            <Card
              picture={<CardStage>生成中</CardStage>}
              progress={<Progress value={78} />}
              title="图片生成"
              badge={
                <Badge state="run" bare>
                  生成中
                </Badge>
              }
            />
            <Card
              picture={<Picture src={picture('kettle')} alt="图片生成结果" onOpen={nothing} />}
              title="图片生成"
              badge={
                <Badge state="done" bare>
                  生成完成
                </Badge>
              }
              actions={cardActions}
              onClose={nothing}
            />
            <Card
              picture={
                <PictureGrid>
                  {['mug-sand', 'mug-sand2', 'mug-sand3', 'mug-sand4'].map((name) => (
                    <Picture key={name} src={picture(name)} alt="四图生成结果" />
                  ))}
                </PictureGrid>
              }
              title="四图生成"
              badge={
                <Badge state="done" bare>
                  生成完成
                </Badge>
              }
            />
            <Card
              picture={
                <CardStage icon={ImageOff} failed>
                  生成失败
                </CardStage>
              }
              progress={<Progress state="fail" />}
              title="图片生成"
              badge={<Badge state="fail">生成失败</Badge>}
              error="处理超时，请稍后重试"
            />
            <Card
              picture={<Picture src={picture('stool')} alt="图片生成结果" />}
              title="图片生成"
              badge={<Badge state="fail">保存失败</Badge>}
              error="目标文件夹不可写入，请重新选择保存目录"
              actions={cardActions.slice(1)}
              waiting
            />
          </Wall>
        </Forced>
      </Row>
      <Row title="表格与分页" rule="表头固定；数字右对齐。">
        <Table
          className={s.scroll}
          dense
          rows={tasks}
          rowKey={(task) => task.name}
          isSelected={(task) => task.points === '未扣点'}
          columns={[
            { head: '任务名称', cell: (task) => task.name, cut: 200 },
            { head: '状态', cell: (task) => task.badge },
            {
              head: '创建时间',
              // The time is display text and isn't parsed. The rows are written from 14:30 to
              // 14:34, which is what makes the fixed 'asc' mark below true; reordering the tasks
              // would make it false.
              cell: (task) => <span className="muted num">{task.time}</span>,
              // An empty handler makes the head sortable in looks while the row order and the mark
              // stay put. The points column has one too, but no sorted mark, so both kinds of head
              // can be seen.
              onSort: () => {},
              sorted: 'asc',
            },
            { head: '实扣点', cell: (task) => task.points, number: true, onSort: () => {} },
          ]}
        />
        <Pager page={page} pageCount={9} onChange={setPage}>
          共 128 条
        </Pager>
        <Line>
          <OlderButton of="画布" loading={false} />
          <OlderButton of="画布" loading={false} hasFailed />
        </Line>
        <Facts
          twoColumns
          items={[
            { label: '账号类型', value: '主账号' },
            { label: '图片余额', value: <Points>1286.5 点</Points> },
          ]}
        />
        <Line>
          <Tabs
            aria-label="公告"
            value={tab}
            onChange={setTab}
            options={['全部', '未读', '公告', { value: 'x', label: '停用', disabled: true }]}
          />
          <Tabs
            aria-label="步骤"
            numbered
            value={step}
            onChange={setStep}
            options={['主图参数', '白底图参数', '详情页参数']}
          />
        </Line>
      </Row>
      <Row title="空与加载" rule="说明这里会出现什么；骨架与真实内容同形。">
        <div className={s.two}>
          <Empty icon={Image} title="暂无图片生成任务">
            填写描述后生成，结果会显示在这里。
          </Empty>
          <Wall>
            {[1, 2].map((key) => (
              <li key={key}>
                <Skeleton className={s.ghostPicture} />
                <Skeleton className={s.ghostTitle} />
                <Skeleton className={s.ghostNote} />
              </li>
            ))}
          </Wall>
        </div>
        <Path>
          C:\Users\admin\AppData\Roaming\Pelorin\pelorin\assets\一个很长很长的文件夹名字\再深一层的文件夹\domestic\图片生成\2026-03-18\墨绿保温杯主图
        </Path>
      </Row>
    </>
  );
}
