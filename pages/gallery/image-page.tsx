/*
 * Builds a whole work page as it stands in the window, with settings on one side and a wall of
 * task cards on the other. The cards show finished, running and failed tasks and come from fixed
 * data, so nothing is generated. A caller may pass its own settings, as the composer example does,
 * and keeps the same wall; otherwise a settings panel is put together from the shared parts.
 */
import { ImageOff } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import frame from '../shell/workspace.module.css';
import {
  Badge,
  Button,
  Card,
  CardStage,
  classes,
  DropTarget,
  FieldGrid,
  Picture,
  Points,
  Progress,
  PromptBox,
  SavePlace,
  SectionHead,
  Select,
  Strip,
  Thumb,
  Wall,
  WorkPage,
  WorkSettings,
} from '../ui/index.ts';
import s from './gallery.module.css';
import { picture } from './pictures.ts';

/**
 * One entry for each finished card. `file` is the name that `picture` looks up, and `task` is both
 * the number shown and the React key, so it must not repeat. The points are strings and are shown
 * as written, with no rounding or sum.
 */
const done: [file: string, task: string, model: string, points: string][] = [
  ['shoes-mint', 'a07f3d', 'Ombrix3.5', '1.5'],
  ['kettle', 'c5521e', 'Ombrix2.5', '1'],
  ['lamp-red', 'e3d80b', 'Ombrix2.5', '1'],
  ['phones', '17c6aa', 'Ombrix2.0', '0.5'],
  ['mug-sand', '5fd014', 'Ombrix2.0', '0.5'],
  ['bag-blush', 'bb62c7', 'Ombrix3.1', '1'],
  ['vase-sage', '2e94d1', 'Ombrix2.5', '1'],
  ['stool', '63f0be', 'Ombrix2.5', '1'],
  ['thermos', 'd81a35', 'Ombrix2.0', '0.5'],
  ['shoe-amber', '08cc72', 'Ombrix3.0', '0.5'],
];

/** A whole work page made of the shared parts alone, or with the given settings, at the place it has in the window. */
export function ImagePage({ settings }: { settings?: ReactNode }) {
  // These three values serve the built-in settings alone. With `settings` passed in they go
  // unused, and they never reach the cards: choosing another model or count leaves the wall as it
  // is.
  const [model, setModel] = useState('Ombrix2.5');
  const [ratio, setRatio] = useState('1:1');
  const [count, setCount] = useState(4);
  const nothing = () => undefined;
  // Each finished task becomes a card with the same three actions, and the badge is `bare` as on
  // the running card. The action words double as keys, so they must differ from one another. The
  // buttons have no handler, while opening the picture and closing the card call `nothing`, so a
  // card stays on the wall.
  const cards = done.map(([file, task, name, points]) => (
    <Card
      key={task}
      picture={<Picture src={picture(file)} alt="图片生成结果" onOpen={nothing} />}
      title="图片生成"
      badge={
        <Badge state="done" bare>
          生成完成
        </Badge>
      }
      actions={['查看', '重新保存', '打开目录'].map((word) => (
        <Button key={word} kind="quiet" size="xs">
          {word}
        </Button>
      ))}
      onClose={nothing}
      closeLabel="关闭任务卡片"
    >
      <p>任务尾号 {task}</p>
      <p>
        <span>1 张</span>
        <span>{name}</span>
        <Points>{points}</Points>
      </p>
    </Card>
  ));
  // The running card has a stage in place of a picture and a fixed progress of 78. It gets no
  // `actions` and no `onClose`. Its key is needed because it goes into an array with the others,
  // and it must not equal a task number in `done`.
  const running = (
    <Card
      key="running"
      picture={<CardStage>生成中</CardStage>}
      progress={<Progress value={78} aria-label="生成进度" />}
      title="图片生成"
      badge={
        <Badge state="run" bare>
          生成中
        </Badge>
      }
    >
      <p>任务尾号 4be19c</p>
      <p>
        <span>4 张</span>
        <span>Ombrix2.5</span>
        <span>最终扣点以服务端确认为准</span>
      </p>
    </Card>
  );
  // The failed card differs from the running one in its progress, which is given a state and no
  // value, in the `error` text, and in a badge that isn't `bare`. It too offers no actions and no
  // closing, and says that no points were taken.
  const failed = (
    <Card
      key="failed"
      picture={
        <CardStage icon={ImageOff} failed>
          生成失败
        </CardStage>
      }
      progress={<Progress state="fail" />}
      title="图片生成"
      badge={<Badge state="fail">生成失败</Badge>}
      error="内容安全审核未通过，请调整素材或描述后重试"
    >
      <p>任务尾号 90ab4f</p>
      <p>
        <span>2 张</span>
        <span>Ombrix3.0</span>
        <span>未扣点</span>
      </p>
    </Card>
  );
  // `??` falls back to the built-in panel for undefined and for null, but not for other empty
  // values such as `false`. The counters 3/9 and 54/5000 in that panel are plain text and must be
  // changed by hand along with the thumbnails and the prompt. The wall is put together by slicing:
  // running first, then shoes-mint and kettle, then the failed card, then the other eight, which
  // makes twelve. The unfinished cards thus stand among the first four, and new entries in `done`
  // join at the end.
  return (
    <div className={frame.window}>
      <main className={classes(frame.page, s.besideNavigation)}>
        <WorkPage
          title="图片生成"
          status={<Badge state="run">生成中</Badge>}
          settings={
            settings ?? (
              <WorkSettings
                fields={
                  <>
                    <SectionHead title="参考图" end="3/9" />
                    <Strip>
                      <Thumb src={picture('shoe-white')} label="商品图1" onRemove={nothing} />
                      <Thumb src={picture('thermos-white')} label="商品图2" onRemove={nothing} />
                      <Thumb src={picture('lamp-white')} label="商品图3" onRemove={nothing} />
                      <DropTarget tile title="上传参考图" onFiles={nothing} />
                    </Strip>
                    <SectionHead title="提示词" end="输入 @ 引用图片" />
                    <PromptBox
                      foot={
                        <>
                          <span>3/9 参考图</span>
                          <Button kind="quiet" size="xs">
                            清空
                          </Button>
                          <Button kind="quiet" size="xs">
                            展开
                          </Button>
                          <span>54/5000</span>
                        </>
                      }
                    >
                      <div>
                        让
                        <span className="picture-ref">
                          <img src={picture('shoe-white')} alt="" />
                          商品图1
                        </span>
                        立在薄荷绿的纸背景上，左侧柔光，投影清晰，保留鞋带和缝线细节，画面右上留出标题位置。
                      </div>
                    </PromptBox>
                    <Select
                      label="模型"
                      value={model}
                      onChange={setModel}
                      options={['Ombrix2.0', 'Ombrix2.5', 'Ombrix3.0']}
                    />
                    <FieldGrid>
                      <Select label="图片比例" value={ratio} onChange={setRatio} options={['1:1', '3:4', '16:9']} />
                      <Select label="分辨率" value="2K" onChange={nothing} options={['1K', '2K']} />
                      <Select label="输出格式" value="JPEG" onChange={nothing} options={['JPEG']} disabled />
                      <Select
                        label="生成张数"
                        value={count}
                        onChange={setCount}
                        options={[1, 2, 3, 4].map((value) => ({ value, label: `${value} 张` }))}
                      />
                    </FieldGrid>
                  </>
                }
                dock={
                  <>
                    <SavePlace path="D:\素材\Pelorin\domestic\图片生成">
                      <Button size="xs" aria-label="选择图片保存位置">
                        选择
                      </Button>
                      <Button size="xs">保存结果</Button>
                    </SavePlace>
                    <Button kind="spend" size="l" wide>
                      立即生成图片
                    </Button>
                    <p className="hint">每成功 1 张 1.00 点，实际扣点以服务端为准</p>
                  </>
                }
              />
            )
          }
        >
          <Wall>{[running, ...cards.slice(0, 2), failed, ...cards.slice(2)]}</Wall>
        </WorkPage>
      </main>
    </div>
  );
}
