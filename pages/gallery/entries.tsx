/*
 * Lays out the input controls in four sections: typing, choosing, folded settings, and uploads
 * with thumbnails. Controls that can be tried share a few pieces of state, so a change in one
 * shows up in its relatives. Controls that only demonstrate a look have a fixed value and a
 * handler that does nothing. States that need a pointer are brought about by `data-forced`, by
 * `Forced`, or by an event sent after mounting.
 */
import { useEffect, useState } from 'react';
import {
  Check,
  DropTarget,
  Fold,
  NumberField,
  Options,
  PasswordField,
  Radios,
  SearchField,
  Segmented,
  Select,
  Slider,
  Strip,
  Switch,
  Tag,
  TextArea,
  TextField,
  Thumb,
} from '../ui/index.ts';
import { Forced } from './forced-states.tsx';
import s from './gallery.module.css';
import { picture } from './pictures.ts';
import { Line, Row } from './row.tsx';

/**
 * Five packs, of which only the last is disabled, since `value === 5` holds for it alone. Further
 * down, `Forced` picks the third and fourth child label by position, so shortening or reordering
 * this list moves those looks or loses them.
 */
const packs = [1, 2, 3, 4, 5].map((value) => ({ value, label: `${value} 件装`, disabled: value === 5 }));

export function Entries() {
  // One text for the first field, the search field and the first multi-line field. Typing in any
  // of them fills all three and moves the counter. The counter is `text.length`, which counts
  // UTF-16 units, so a character outside the basic plane adds 2; the 5000 beside it is plain text
  // and limits nothing here.
  const [text, setText] = useState('');
  const [phone, setPhone] = useState('13800138000');
  const [model, setModel] = useState('Ombrix2.5');
  // Shared by the segmented control and the radios. The radios offer only the first two modes, so
  // choosing 分开控制 above leaves them with a value that is not among their options.
  const [mode, setMode] = useState('AI智能匹配');
  const [chosen, setChosen] = useState([1]);
  // Drives two checks and two switches as opposites. The first of each pair shows `!on` and stores
  // `!next`: with `on` true, ticking 未选 gives `next` true, `on` becomes false, and 启用主图 loses its
  // tick in the same render.
  const [on, setOn] = useState(true);
  const [strength, setStrength] = useState(62);
  // Null means that no seed is entered, which a number couldn't express, since 0 is a number like
  // any other. The field in the fold edits the same seed.
  const [seed, setSeed] = useState<number | null>(null);
  // For controls whose value is fixed. As the value comes from the props, the field marked 出错
  // stays at 138 whatever is typed.
  const nothing = () => undefined;
  // Brings the drop target titled 拖入 into its dragging look without a real drag. The selector has
  // to match that title exactly; if it finds nothing, the effect does nothing. The event must
  // bubble because React listens at its root, not at the element.
  useEffect(() => {
    document.querySelector('[aria-label="拖入"]')?.dispatchEvent(new DragEvent('dragenter', { bubbles: true }));
  }, []);
  return (
    <>
      <Row title="输入" rule="底边较深表示可以填写；只读的没有。">
        <div className={s.four}>
          <TextField label="平常" placeholder="手机号 / 用户名" value={text} onChange={setText} />
          <TextField label="悬停" value={phone} onChange={setPhone} data-forced="hover" />
          <TextField label="焦点" value={phone} onChange={setPhone} data-forced="focus" />
          <PasswordField label="密码" value={phone} onChange={setPhone} />
          <TextField label="出错" value="138" onChange={nothing} error="请输入完整的手机号" />
          <TextField label="只读" value="2048*2048" onChange={nothing} readOnly />
          <TextField label="停用" value="等待中" onChange={nothing} disabled />
          <Select label="选择" value={model} onChange={setModel} options={['Ombrix2.0', 'Ombrix2.5', 'Ombrix3.0']} />
          <Select label="选择停用" value="" onChange={nothing} options={[]} placeholder="暂无可用图片模型" disabled />
          <NumberField label="时长" unit="秒" min={1} max={60} value={strength} onChange={setStrength} />
          <NumberField label="种子" optional placeholder="随机" value={seed} onChange={setSeed} />
          <SearchField placeholder="搜索名称、任务 ID、标签" value={text} onChange={setText} className={s.wide} />
          <TextArea
            className={s.wide}
            label="多行"
            note={`${text.length}/5000`}
            value={text}
            onChange={setText}
            placeholder="填写整体主图方向，系统会自动变化构图和拍摄角度，生成 4 张差异化主图。"
          />
          <TextArea
            className={s.wide}
            label="多行"
            value="突出保温杯的磨砂质感，暖色侧光。"
            onChange={nothing}
            hint="系统根据商品图自动补充。"
          />
        </div>
      </Row>
      <Row title="选择" rule="两到五个短选项用分段；可多选用选项；开关只用于立即生效的设置。">
        <Line>
          <Segmented
            aria-label="提示词模式"
            value={mode}
            onChange={setMode}
            options={['AI智能匹配', '综合填写', '分开控制', { value: 'x', label: '停用', disabled: true }]}
          />
          <Segmented aria-label="类型" size="s" value="图片" onChange={nothing} options={['图片', '视频']} />
          <Forced parts={{ 'label:nth-child(3)': 'hover', 'label:nth-child(4) input': 'focus-visible' }}>
            <Options aria-label="件装" value={chosen} onChange={setChosen} options={packs} />
          </Forced>
        </Line>
        <Line>
          <Check checked={!on} onChange={(next) => setOn(!next)}>
            未选
          </Check>
          <Check checked={on} onChange={setOn}>
            启用主图
          </Check>
          <Check checked={false} partly onChange={nothing}>
            部分
          </Check>
          <Check checked={false} disabled onChange={nothing}>
            停用
          </Check>
          <Radios aria-label="单选" value={mode} onChange={setMode} options={['AI智能匹配', '综合填写']} />
          <Switch checked={!on} onChange={(next) => setOn(!next)}>
            关
          </Switch>
          <Switch checked={on} onChange={setOn}>
            开
          </Switch>
          <Switch checked={false} disabled onChange={nothing}>
            停用
          </Switch>
        </Line>
        <Line>
          <Slider label="强度" note={strength} value={strength} onChange={setStrength} />
          <Tag>1 件装</Tag>
          <Tag onRemove={nothing}>复古红</Tag>
        </Line>
      </Row>
      <Row title="更多设置" rule="少用的设置先折起来，旁边写明现在的值。">
        <Fold title="高级设置" summary="种子随机 · 强度适中">
          <NumberField label="种子" optional placeholder="随机" value={seed} onChange={setSeed} />
        </Fold>
      </Row>
      <Row title="上传与缩略图" rule="拖入时蓝框；满了就停用并说明。">
        <Line>
          <DropTarget title="批量上传商品图" hint="可一次选择多张，也可以后续继续补传。" onFiles={nothing} />
          <Forced parts={{ label: 'hover' }}>
            <DropTarget title="悬停" onFiles={nothing} />
          </Forced>
          <DropTarget title="拖入" onFiles={nothing} />
          <DropTarget title="已达上限" disabled onFiles={nothing} />
          <Strip>
            <DropTarget tile title="上传参考图" onFiles={nothing} />
            <Thumb src={picture('shoe-white')} label="商品图1" onRemove={nothing} />
            <Forced parts={{ span: 'hover' }}>
              <Thumb src={picture('bag-white')} label="商品图2" onRemove={nothing} />
            </Forced>
            <Thumb src={picture('lamp-white')} label="商品图3" selected onOpen={nothing} />
          </Strip>
        </Line>
      </Row>
    </>
  );
}
