/*
 * Lets a seller enter facts about a product, orders copy for them and shows the result beside the
 * form. The page owns the entries, while useSocialCopy owns the run, the result and the messages.
 * On each render the entries are put together into one order and handed to that hook, which checks
 * and sends the order of the latest render. Both kinds share this page; only the texts and choices
 * looked up by kind differ.
 */
import { type ComponentProps, useRef, useState } from 'react';
import { isRuntimeBusy, runtimeStepLabel, type TaskRuntime } from '../../core/tasks/run-steps.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { Badge, Button, FieldGrid, Select, TextArea, TextField, WorkMessage, WorkPage } from '../../ui/index.ts';
import { CopyResultPanel } from './copy-results.tsx';
import { ProductPictures } from './product-pictures.tsx';
import { type SocialCopyKind, socialCopyKinds } from './social-copy-kinds.ts';
import { missingFact, type SocialCopyFacts, useSocialCopy } from './use-social-copy.ts';

/**
 * Every fact starts as an empty text, not as undefined, so the fields are controlled from the
 * first render and the checks can trim without a test.
 */
const noFacts: SocialCopyFacts = {
  productName: '',
  category: '',
  sellingPoints: '',
  targetAudience: '',
  usageScene: '',
  offer: '',
  avoidTerms: '',
};

type SocialCopyPageProps = Pick<WorkspacePageProps, 'title' | 'apiClient' | 'session'> & { kind: SocialCopyKind };

/** Facts about a product become the copy of a note or an image post. */
export function SocialCopyPage({ kind, title, apiClient, session }: SocialCopyPageProps) {
  const { types, tones, generate: generateLabel, offer } = socialCopyKinds[kind];
  const [facts, setFacts] = useState(noFacts);
  // The initialiser runs only when the page mounts. A later change of `kind` on the same instance
  // keeps the type and tone that were chosen before.
  const [contentType, setContentType] = useState(() => firstOf(types.options));
  const [tone, setTone] = useState(() => firstOf(tones.options));
  // The kind goes out as the platform. The whole order also goes to the hook's notice, so type and
  // tone belong to it as much as the typed facts.
  const order = { ...facts, platform: kind, contentType, tone };
  const { runtime, result, notice, copyNotice, generate, copy, changeBody } = useSocialCopy(
    { apiClient, session },
    order,
  );
  // The keys are the field names that missingFact can return; a further required fact needs its
  // ref here too.
  const fields = { productName: useRef<HTMLInputElement>(null), sellingPoints: useRef<HTMLTextAreaElement>(null) };

  // Gives a field its value and its handler in one spread, so the name passed in is all that ties
  // a field to its fact.
  const fact = (name: keyof SocialCopyFacts) => ({
    value: facts[name],
    onChange: (text: string) => setFacts({ ...facts, [name]: text }),
  });
  function start() {
    const missing = missingFact(facts);
    // Puts the cursor where the first gap is. When both name and category are empty, that is the
    // product name.
    if (missing) fields[missing.field].current?.focus();
    // Called even when a fact is missing, because the hook refuses the order itself and shows the
    // reason. It also turns a failed request into a message, so the promise isn't awaited.
    void generate();
  }

  return (
    <WorkPage
      title={title}
      status={<Badge state={badgeStates[runtime.status]}>{runtimeStepLabel(runtime.status)}</Badge>}
      fields={
        <>
          <ProductPictures />
          <FieldGrid>
            <TextField
              ref={fields.productName}
              label="商品名称"
              placeholder="例如：针织连衣裙、护肤面霜"
              {...fact('productName')}
            />
            <TextField label="商品类目" placeholder="例如：服装、美妆、家居" {...fact('category')} />
          </FieldGrid>
          <TextArea
            ref={fields.sellingPoints}
            label="核心卖点"
            rows={3}
            placeholder="支持多行输入，写清楚主要卖点和使用理由"
            {...fact('sellingPoints')}
          />
          <TextField label="目标人群" placeholder="例如：通勤女生、宝妈、租房人群" {...fact('targetAudience')} />
          <TextArea
            label="使用场景"
            rows={2}
            placeholder="例如：日常通勤、居家收纳、旅行携带"
            {...fact('usageScene')}
          />
          <TextField label={offer} placeholder="可选" {...fact('offer')} />
          <TextArea
            label="避免提到的内容"
            rows={2}
            placeholder="可选，例如：不要写具体功效、不要出现品牌对比"
            {...fact('avoidTerms')}
          />
          <FieldGrid>
            <Select {...types} value={contentType} onChange={setContentType} />
            <Select {...tones} value={tone} onChange={setTone} />
          </FieldGrid>
        </>
      }
      dock={
        <>
          <WorkMessage {...notice} />
          <Button kind="spend" size="l" wide busy={isRuntimeBusy(runtime) && '生成中'} onClick={start}>
            {generateLabel}
          </Button>
          <p className="hint">扣点以实际结算为准</p>
        </>
      }
    >
      <CopyResultPanel
        kind={kind}
        runtime={runtime}
        result={result}
        copyNotice={copyNotice}
        onCopy={copy}
        onBodyChange={changeBody}
      />
    </WorkPage>
  );
}

/**
 * Falls back to an empty text for an empty list, which indexed access would otherwise turn into
 * undefined.
 */
const firstOf = (options: readonly { value: string }[]): string => options[0]?.value ?? '';

type BadgeState = ComponentProps<typeof Badge>['state'];
/**
 * The Record type demands an entry for each status, so a status added to the runtime fails to
 * compile until it gets a badge here.
 */
const badgeStates: Record<TaskRuntime['status'], BadgeState> = {
  idle: 'none',
  validating: 'run',
  uploading: 'run',
  submitting: 'run',
  generating: 'run',
  submitted: 'run',
  completed: 'done',
  failed: 'fail',
};
