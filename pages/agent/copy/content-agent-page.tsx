/*
 * Shows the form for a text on one side and the text that came back on the other. The page holds
 * no state of its own: useContentAgent supplies the draft, the result, the busy flag and the
 * notice. Fields read from the draft and write back through patchDraft, and submit starts the
 * request. The preview and the copy button use the same text, which is built from the result.
 * Opening the target page only navigates, so the text gets there by way of the clipboard.
 */
import { Copy, FileText, ScrollText, Video } from 'lucide-react';
import { copyTextToClipboard } from '../../core/base/copy-text.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import {
  Button,
  ButtonRow,
  Empty,
  FieldGrid,
  Message,
  Panel,
  Select,
  TextArea,
  TextField,
  WorkPage,
} from '../../ui/index.ts';
import s from './content-agent-page.module.css';
import { type ContentAgentDraft, contentKindOf, contentKindOptions, contentPlatformOptions } from './content-draft.ts';
import { contentAgentResultText } from './content-package.ts';
import { missingContent, useContentAgent } from './use-content-agent.ts';

type ContentAgentPageProps = Pick<WorkspacePageProps, 'apiClient' | 'session' | 'onNavigate'>;

/** Scripts, notes and captions from a few facts and a wish in free words. */
export function ContentAgentPage({ apiClient, session, onNavigate }: ContentAgentPageProps) {
  const { draft, patchDraft, result, busy, notice, submit } = useContentAgent({ apiClient, session });
  // The kind is taken from the result and not from the draft, so the label and the target page
  // stay with the shown text when another kind is selected afterwards. For a kind that isn't in
  // the list there is no label, and the button to the target page does nothing.
  const made = contentKindOf(result?.kind);
  // Without any text the preview shows a sentence in its place. That sentence isn't part of this
  // value, so it is not what gets copied.
  const text = contentAgentResultText(result);
  // An empty string means that the draft is ready. Anything else disables the button and is shown
  // below it as the reason, in place of the hint on points.
  const missing = missingContent(draft);
  // Binds an input to one field of the draft, to be spread into a Select, TextField or TextArea.
  // The name must be a key of the draft, so a misspelt field fails type checking.
  const field = (name: keyof ContentAgentDraft) => ({
    value: draft[name],
    // The patch holds just the one changed field: typing in the style field sends { tone: "..." }.
    onChange: (value: string) => patchDraft({ [name]: value }),
  });

  // The button for copying catches a refused clipboard write, which would otherwise surface as an
  // unhandled rejection.
  return (
    <WorkPage
      title="文案脚本"
      note="内容生成走服务端接口，结果由用户确认后再进入图片或视频页。"
      fields={
        <>
          <Select
            label="内容类型"
            hint={contentKindOf(draft.kind)?.note}
            options={contentKindOptions}
            {...field('kind')}
          />
          <Select label="平台" options={contentPlatformOptions} {...field('platform')} />
          <FieldGrid>
            <TextField label="商品名称" placeholder="例如：针织连衣裙、保温杯" {...field('productName')} />
            <TextField label="商品类目" placeholder="例如：女装、美妆、家居" {...field('category')} />
          </FieldGrid>
          <TextArea
            label="素材引用"
            rows={2}
            placeholder="粘贴素材链接、文件名或画面描述；本页不读取浏览器数据。"
            {...field('materialBrief')}
          />
          <TextArea
            label="核心卖点"
            rows={3}
            placeholder="写清楚产品卖点、差异化、使用场景和禁忌点"
            {...field('sellingPoints')}
          />
          <TextArea
            label="内容需求"
            rows={3}
            placeholder="例如：更适合新手妈妈，语气真实，不夸张承诺，开头要强钩子"
            {...field('requirement')}
          />
          <TextField label="目标人群" placeholder="可选" {...field('targetAudience')} />
          <FieldGrid>
            <TextField label="风格" {...field('tone')} />
            <TextField label="时长" placeholder="秒" {...field('durationSeconds')} />
          </FieldGrid>
        </>
      }
      dock={
        <>
          <Message bare tone={notice.hasFailed ? 'danger' : 'success'}>
            {notice.message}
          </Message>
          <Button kind="spend" size="l" wide busy={busy && '生成中'} disabled={missing !== ''} onClick={submit}>
            生成内容
          </Button>
          <p className="hint">{missing || '扣点以实际结算为准'}</p>
        </>
      }
    >
      {result ? (
        <div className={s.result}>
          <Panel
            title="结果预览"
            note={made?.label}
            actions={
              <Button kind="quiet" size="xs" icon={Copy} onClick={() => void copyTextToClipboard(text).catch(() => {})}>
                复制
              </Button>
            }
          >
            <p className={s.text}>{text || '服务端未返回正文内容'}</p>
          </Panel>
          <p className="hint">复制后手动粘贴到目标页面，目标页自动填充接口后再启用直送。</p>
          <ButtonRow>
            <Button icon={made?.page === 'video' ? Video : FileText} onClick={() => made && onNavigate(made.page)}>
              打开目标页
            </Button>
            <Button disabled title="资产库保存接口接通后启用">
              保存到资产库暂未开放
            </Button>
          </ButtonRow>
        </div>
      ) : (
        <Empty icon={ScrollText} title="等待生成内容">
          结果会在这里展示，可复制或打开目标页继续使用。
        </Empty>
      )}
    </WorkPage>
  );
}
