/*
 * Draws the three parts of the script step: the field with its folds for rewriting and writing,
 * the foot that leads on to the audio step, and the list of texts. What shows comes out of view
 * and each change goes back through work, so the script, the drafts and the written draft live
 * outside these components. The one thing kept here is a ref with the state at the start of a
 * composition, which the next change of the field uses up.
 */
import { FileText } from 'lucide-react';
import { type CompositionEvent, useRef } from 'react';
import { Badge, Button, Empty, Fold, isMeantClick, Message, SectionHead, TextArea } from '../ui/index.ts';
import { NoticeLine } from './notice-line.tsx';
import { unknownOptions } from './options.ts';
import s from './presenter.module.css';
import { sentNumbers } from './presenter-form.ts';
import { scriptPriceText } from './prices.ts';
import { ScriptBrief } from './script-brief.tsx';
import { fieldDraftId } from './script-list.ts';
import type { StepProps } from './step-props.ts';

const writingFolds = 'presenter-writing';

export function ScriptFields({ work, view }: StepProps) {
  const { script, rewriteInstruction, platform, options = unknownOptions, busy } = view;
  // As long as view has no options, unknownOptions supplies the limits, so the counter and the
  // hint have numbers from the first render on.
  const { min, max, recommended } = options.scriptLimits;
  // Spaces around the text don't count: ' 甲乙 ' has length 2. Only a length above max marks the
  // counter; exactly max, or fewer than min, leaves it plain.
  const length = script.trim().length;
  const { mayWriteScripts } = work.availability();
  const edits = useScriptEdits(work, view);
  return (
    <>
      <TextArea
        label="文案内容"
        note={<span data-over={length > max || undefined} className={s.counter}>{`${length} / ${max} 字`}</span>}
        hint={`建议 ${recommended} 字，支持 ${min}–${max} 字`}
        className={s.script}
        rows={9}
        placeholder="粘贴文案，或在下方让 AI 帮你写…"
        value={script}
        {...edits}
      />
      <Fold title="改写文案" group={writingFolds}>
        <TextArea
          label="改写要求"
          hint={`按${platform}、${sentNumbers(view).seconds} 秒改写，平台和时长可在下方更改`}
          rows={2}
          value={rewriteInstruction}
          onChange={(text) => work.change({ rewriteInstruction: text })}
        />
        <div className={s.line}>
          <span className="hint">{`${scriptPriceText(options.billing)}，最终扣点以服务端返回为准`}</span>
          <Button
            kind="spend"
            busy={busy === 'rewrite' && '改写中'}
            disabled={!mayWriteScripts || (busy !== undefined && busy !== 'rewrite')}
            onClick={work.rewritePresenterScript}
          >
            改写文案
          </Button>
        </div>
      </Fold>
      <Fold title="帮我写文案" summary="商品、卖点与要求" group={writingFolds}>
        <ScriptBrief work={work} view={view} />
      </Fold>
    </>
  );
}

/**
 * What the service writes while the seller composes a word comes into the field only if nothing comes of the word. Otherwise
 * his own text stays there and keeps its place in the list, where the new one stands beside it.
 */
function useScriptEdits(work: StepProps['work'], { written }: StepProps['view']) {
  // A ref, not state: it must outlast the renders that a new written text causes during the
  // composition, and setting it must not cause one.
  const begun = useRef<{ written: typeof written; textAround: string }>(undefined);
  return {
    onCompositionStart({ currentTarget }: CompositionEvent<HTMLTextAreaElement>) {
      const { value, selectionStart, selectionEnd } = currentTarget;
      // The selection is left out because composing replaces it. With 乙 selected in 甲乙, textAround
      // is 甲, which is just what the field holds if the word is then given up.
      begun.current = { written, textAround: value.slice(0, selectionStart) + value.slice(selectionEnd) };
    },
    onChange(script: string) {
      const before = begun.current;
      // Used up by one change, so that later plain typing isn't measured against an old
      // composition.
      begun.current = undefined;
      // With the same written object as at the start, nothing came in between and the change goes
      // through as it is. Otherwise a text that differs from textAround wins and brings the
      // earlier written back, so that listedDrafts puts it in the place of the earlier draft, not
      // the new one. A text equal to textAround is dropped, which leaves the service's new text in
      // the field.
      if (!before || before.written === written) work.change({ script });
      else if (script !== before.textAround) work.change({ script, written: before.written });
    },
  };
}

export function ScriptDock({ work, view, onStep }: StepProps) {
  const goOn = () => {
    // A field with nothing but spaces leaves the button enabled, since that looks at the untrimmed
    // script; such a click ends here with a notice.
    if (!view.script.trim() && view.drafts.length === 0) {
      work.show('请先填写、生成或加入至少一条口播文案。', 'danger');
      return;
    }
    work.clearNotice();
    onStep('tts');
  };
  return (
    <>
      <NoticeLine notice={view.notice} />
      <Message bare tone="warning">
        {work.leftOutText()}
      </Message>
      <Button kind="primary" size="l" wide disabled={!view.script && view.drafts.length === 0} onClick={goOn}>
        下一步：配音
      </Button>
    </>
  );
}

export function ScriptResults({ work, view: { drafts } }: StepProps) {
  // scriptsToVoice gives out this id only when the field's text is not in the list and each draft
  // has been voiced, so finding it among the audios due is enough to choose the explanation.
  const isFieldVoicedAlone = work.audiosDue().some(({ id }) => id === fieldDraftId);
  return (
    <>
      <div className={s.head}>
        <SectionHead
          title="文案清单"
          note={`${drafts.length} 条`}
          end={
            <Button size="xs" onClick={work.addCurrentScriptToDrafts}>
              加入文案清单
            </Button>
          }
        />
      </div>
      {drafts.length === 0 ? (
        <Empty icon={FileText} title="一条文案，也可以直接开始">
          批量配音时，将多条文案加入清单。
        </Empty>
      ) : (
        <>
          <p className={s.explanation}>
            {isFieldVoicedAlone
              ? '清单中的文案都已配音，接下来只为右侧文案配音。'
              : '清单中的文案会批量配音；清单为空时使用右侧文案。'}
          </p>
          <ul className={s.cards}>
            {drafts.map(({ id, text, source }, index) => (
              <li key={id} className={s.card}>
                <div className={s.line}>
                  <b>{`文案 ${index + 1}`}</b>
                  <Badge state="none">{source === 'ai' ? 'AI 生成' : '手动添加'}</Badge>
                </div>
                <p className={s.draft} data-copyable>
                  {text}
                </p>
                <div className={s.line}>
                  <span className="hint">{`${text.trim().length} 字`}</span>
                  {/* Another quick click would take the next text. */}
                  <Button kind="quiet" size="xs" onClick={() => isMeantClick() && work.removeDraft(id)}>
                    移除
                  </Button>
                </div>
              </li>
            ))}
          </ul>
        </>
      )}
    </>
  );
}
