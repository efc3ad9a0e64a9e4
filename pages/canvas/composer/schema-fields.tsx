/*
 * Builds form fields from the schema of the chosen model route. Duration has its own component,
 * since it may come from an upstream video; each extra field becomes a checkbox if its type is
 * boolean and a select otherwise. Values are read from the composer's form, and a change passes a
 * new form made by `withParam` to `change`, so nothing is stored here.
 */
import { Check, Select, TextField } from '../../ui/index.ts';
import type { CanvasNode } from '../document/canvas-records.ts';
import { canvasExtraFields, fieldKey } from '../settings/spec-options.ts';
import { referenceVideoDuration } from '../settings/validate-schema-video.ts';
import { composerChoices, withParam } from './composer-form.ts';
import type { Composer } from './use-composer.ts';
import { useUpstreamNodes } from './use-run-refusal.ts';

/** Settings that a video model describes itself. */
export function SchemaFields({ node, composer }: { node: CanvasNode; composer: Composer }) {
  const { form, route, change, isSubmitting } = composer;
  const schema = route?.field_schema ?? {};
  return (
    <>
      {('duration' in schema || 'duration_seconds' in schema) && <DurationField node={node} composer={composer} />}
      {canvasExtraFields(route).map((name) => {
        // The schema name finds label, type and options; this key finds the value in the form. The
        // two must not be swapped.
        const key = fieldKey(name);
        const label = labelOf(schema[name]) || name;
        const value = form.params[key];
        if (schema[name]?.type === 'boolean') {
          return (
            <Check
              key={name}
              checked={value === true}
              disabled={isSubmitting}
              onChange={(checked) => change(withParam(form, key, checked))}
            >
              {label}
            </Check>
          );
        }
        // The select works with positions in this list, so the chosen index must be looked up in
        // the same list to get the option back.
        const options = route?.enum_options?.[name] ?? [];
        return (
          <Select
            key={name}
            label={label}
            value={indexOrNone(options.indexOf(value))}
            disabled={isSubmitting}
            // The service wants the option itself, which may be a number or a yes.
            options={options.map((option, index) => ({ value: index, label: String(option) }))}
            onChange={(index) => change(withParam(form, key, options[index]))}
          />
        );
      })}
    </>
  );
}

/**
 * `indexOf` gives -1 for a value that is not offered; undefined leaves the select without a
 * choice.
 */
const indexOrNone = (index: number) => (index < 0 ? undefined : index);

/**
 * An empty result makes the caller fall back to the field's name.
 */
const labelOf = (field: object | undefined) =>
  field && 'label' in field && typeof field.label === 'string' ? field.label : '';

function DurationField({ node, composer }: { node: CanvasNode; composer: Composer }) {
  const { form, route, change, isSubmitting } = composer;
  const upstream = useUpstreamNodes(node.id);
  const isOfVideo = route?.duration_source === 'reference_video';
  const { durations } = composerChoices(node, route, form);
  // With a reference video the form's own duration is ignored for display, and both controls below
  // refuse edits.
  const seconds = isOfVideo ? referenceVideoDuration(upstream) : form.params.duration_seconds;
  // Undefined stands for an emptied text field, where `Number('')` would have given 0.
  const set = (value: number | undefined) => change(withParam(form, 'duration_seconds', value));
  const shared = { label: '视频时长', hint: isOfVideo ? '来自参考视频' : undefined };
  // Listed durations give a select, and a length not in the list shows as no choice. Without a
  // list any number can be typed.
  return durations.length > 0 ? (
    <Select
      {...shared}
      value={durations.find((value) => value === seconds)}
      disabled={isSubmitting || isOfVideo}
      options={durations.map((value) => ({ value, label: `${value} 秒` }))}
      onChange={set}
    />
  ) : (
    <TextField
      {...shared}
      type="number"
      min={0}
      step="any"
      value={seconds === undefined ? '' : String(seconds)}
      readOnly={isOfVideo}
      disabled={isSubmitting}
      onChange={(text) => set(text === '' ? undefined : Number(text))}
    />
  );
}
