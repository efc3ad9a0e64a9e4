/*
 * Draws the panel in which the next generation of a card is prepared, from the connected nodes and
 * the prompt to the model, its settings and the button. The form, the routes and the state of the
 * run come from useComposer. A new model goes back through its change, while the prompt is written
 * to the canvas under the id of the node. The controls are disabled during a submission, and the
 * button follows the state of the run.
 */
import { Check, ChevronDown, TextCursorInput } from 'lucide-react';
import { useRef } from 'react';
import { Button, Icon, IconButton, Menu, Popover } from '../../ui/index.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { isFilmNode, nodeMediaAddress } from '../document/node-reading.ts';
import { hasConnectedText } from '../settings/validate-schema-video.ts';
import { FloatAt } from '../workspace/float.tsx';
import { useCanvas } from '../workspace/open-canvas.tsx';
import { underCard } from '../workspace/placings.ts';
import s from './composer.module.css';
import { composerChoices, withModel } from './composer-form.ts';
import { GenerationSkillMenu } from './generation-skill-menu.tsx';
import { SettingsPopover, settingsFace } from './settings-popover.tsx';
import { type Composer, useComposer } from './use-composer.ts';
import { useUpstreamNodes } from './use-run-refusal.ts';

/**
 * Counted after the nodes have been filtered; those beyond it get no chip.
 */
const mostChips = 8;

interface CanvasNodeComposerProps {
  node: CanvasNode;
  hidden: boolean;
  /** The seller has just asked for it. */
  autoFocus: boolean;
}

/** Under the selected card: what to generate, with which model, and the button that spends. */
export function CanvasNodeComposer({ node, hidden, autoFocus }: CanvasNodeComposerProps) {
  const canvas = useCanvas();
  // Called once here and handed down to the settings and the button, so that they work from the
  // same form.
  const composer = useComposer(node);
  const upstream = useUpstreamNodes(node.id);
  const field = useRef<HTMLTextAreaElement>(null);
  const { form, routes, route, isSubmitting, change } = composer;
  // Whatever isn't a video reads as a picture, in the labels as well as in the skill menu.
  const kind = node.type === 'video' ? '视频' : '图片';

  function focusPrompt(): void {
    field.current?.focus();
    // With 'nearest' nothing scrolls when the field is already in full view.
    field.current?.scrollIntoView({ block: 'nearest' });
  }

  // A refusal is written out under the buttons only for a film card whose model has a field
  // schema, and not during a run. For other cards the tooltip of the button carries it.
  return (
    <FloatAt className={s.composer} nodeIds={[node.id]} placing={underCard} aria-label={`${kind}生成`} hidden={hidden}>
      <header className={s.head}>
        <ReferenceChips
          nodes={upstream.filter(({ type }) => type === 'image' || (route?.field_schema && type === 'video'))}
        />
        <GenerationSkillMenu kind={kind} disabled={isSubmitting} />
        <IconButton
          icon={TextCursorInput}
          label="聚焦指令输入"
          size="xs"
          disabled={isSubmitting}
          onClick={focusPrompt}
        />
      </header>
      <textarea
        ref={field}
        className={s.prompt}
        aria-label="生成指令"
        placeholder={hasConnectedText(upstream) ? '请描述你希望如何调整上游产出…' : `${kind}生成`}
        value={composer.prompt}
        disabled={isSubmitting}
        // biome-ignore lint/a11y/noAutofocus: only when the seller has opened it to write
        autoFocus={autoFocus}
        onChange={(event) => canvas.setNodePrompt(node.id, event.currentTarget.value)}
      />
      <footer className={s.foot}>
        <Menu
          trigger={
            <Button kind="quiet" size="s" disabled={isSubmitting || routes.length === 0}>
              {route?.display_name ?? `${kind}生成模型`}
              <Icon of={ChevronDown} size={14} />
            </Button>
          }
          items={routes.map(({ key, display_name }) => ({
            label: display_name ?? key,
            note: key === form.model && <Icon of={Check} size={14} />,
            // Takes the whole form along, because the new model keeps those earlier choices that
            // it offers too.
            run: () => change(withModel(node, routes, form, key)),
          }))}
        />
        <Popover
          label="生成规格"
          trigger={
            <Button kind="quiet" size="s" disabled={isSubmitting || !route}>
              {settingsFace(node, composer, composerChoices(node, route, form))}
              <Icon of={ChevronDown} size={14} />
            </Button>
          }
        >
          <SettingsPopover node={node} composer={composer} />
        </Popover>
        <GenerateButton node={node} composer={composer} />
      </footer>
      {isFilmNode(node) && route?.field_schema && composer.refusal && !composer.isRunning && (
        <p className="hint" role="status">
          {composer.refusal}
        </p>
      )}
    </FloatAt>
  );
}

/**
 * Pictures come here for any model, videos only when the model has a field schema. A video, or an
 * image without an address yet, shows its title alone, and a node without a title reads 参考图.
 */
function ReferenceChips({ nodes }: { nodes: readonly CanvasNode[] }) {
  return (
    <ul className={s.chips}>
      {nodes.slice(0, mostChips).map((node) => (
        <li key={node.id} className="picture-ref" title={node.title}>
          {node.type === 'image' && nodeMediaAddress(node) && <img src={nodeMediaAddress(node)} alt="" />}
          <span className="cut">{node.title || '参考图'}</span>
        </li>
      ))}
    </ul>
  );
}

/**
 * The order of the checks decides: recovering or submitting comes first, then a run, then the
 * plain button. A node that is recovering and running at once therefore shows 处理中 and can't be
 * stopped from here.
 */
function GenerateButton({ node, composer }: { node: CanvasNode; composer: Composer }) {
  const canvas = useCanvas();
  const { isRecovering, isRunning, isSubmitting, refusal, submit } = composer;
  const className = s.generate;
  if (isRecovering || isSubmitting) {
    return (
      <Button kind="spend" size="s" className={className} busy={isRecovering ? '处理中' : '提交中…'}>
        生成
      </Button>
    );
  }
  // The refusal isn't looked at here, so a run can be stopped even when the form as it stands
  // couldn't be submitted.
  if (isRunning) {
    return (
      <Button paid size="s" className={className} onClick={() => void canvas.cancelRun(node.id)}>
        停止
      </Button>
    );
  }
  // An empty refusal means that nothing stands in the way. Any other text disables the button and
  // becomes its tooltip, so the seller can read the reason.
  return (
    <Button
      kind="spend"
      size="s"
      className={className}
      disabled={refusal !== ''}
      title={refusal || undefined}
      onClick={submit}
    >
      生成
    </Button>
  );
}
