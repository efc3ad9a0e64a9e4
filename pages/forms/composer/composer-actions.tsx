/*
 * Lays out the error, the estimated price and the submit button in one of two ways. The separate
 * layout puts toolbar, price and button in one row, and the other stacks them.
 */
import { Button, Message, Points } from '../../ui/index.ts';
import s from './composer-actions.module.css';
import type { MultimodalImageComposerProps } from './composer-props.ts';
import { pointsPhrase } from './points-phrase.ts';

type ComposerActionsProps = Pick<
  MultimodalImageComposerProps,
  | 'actionLayout'
  | 'toolbarActionSlot'
  | 'footerSlot'
  | 'showEstimatedPoints'
  | 'estimatedPointsLabel'
  | 'submitLabel'
  | 'loading'
  | 'error'
> & {
  canSubmit: boolean;
  /** Nothing was written and no image was brought yet. */
  isEmpty: boolean;
  onSubmit: () => void;
};

/** Price and main button, with what the page puts beside them. */
export function ComposerActions(props: ComposerActionsProps) {
  const { actionLayout, toolbarActionSlot: toolbar, footerSlot: footer, error } = props;
  const { showEstimatedPoints = true, estimatedPointsLabel = '', submitLabel = '立即生成' } = props;
  // The footer appears once in either layout: below everything when separate or when there is a
  // toolbar, otherwise in the toolbar's place above the price.
  const isSeparate = actionLayout === 'separate';
  // Without a phrase, the separate row shows a waiting text, while the stacked layout shows
  // nothing.
  const price = showEstimatedPoints ? pointsPhrase(estimatedPointsLabel) : '';
  // While loading, the button is busy rather than disabled, even if canSubmit is false.
  const submit = (
    <Button
      kind="spend"
      size="l"
      wide
      busy={props.loading && submitLabel}
      disabled={!props.canSubmit && !props.loading}
      title={props.isEmpty ? '请先输入提示词或上传参考图' : undefined}
      onClick={props.onSubmit}
    >
      {submitLabel}
    </Button>
  );
  return (
    <>
      {/* Above the button, which so keeps its place. */}
      <Message tone="danger" bare>
        {error}
      </Message>
      {isSeparate ? (
        <div className={s.row}>
          {toolbar}
          {showEstimatedPoints && (price ? <Points>{price}</Points> : <span className="muted">等待估算</span>)}
          {submit}
        </div>
      ) : (
        <>
          {toolbar || footer}
          {price && <Points>{price}</Points>}
          {submit}
        </>
      )}
      {(isSeparate || toolbar) && footer}
    </>
  );
}
