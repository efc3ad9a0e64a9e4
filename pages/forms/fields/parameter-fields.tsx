/*
 * Builds the parameter form from the field table and keeps the current values in one record under
 * the field names. The values start from the saved draft, change with each input, and feed the
 * price on the submit button as well as the estimated output size. Page, mode and both models
 * decide which fields and options exist, so a change to one of them mounts a new form that reads
 * the draft again.
 */
import { useState } from 'react';
import { type FormParams, paramValue } from '../../core/base/form-values.ts';
import { defaultVideoDuration, isSelectableVideoModel } from '../../core/base/video-options.ts';
import type { TaskRuntime } from '../../core/tasks/run-steps.ts';
import { estimatedOutputSizeForPage } from '../../core/tasks/slicing/output-sizes.ts';
import { Select, TextArea, TextField } from '../../ui/index.ts';
import { type FormDraft, loadFormDraft } from '../form-drafts.ts';
import { apiImageModel } from '../prompts/model-choices.ts';
import { type PricedForm, useSubmitLabel } from '../prompts/use-submit-label.ts';
import { SubmitActionButton } from '../submit-action-button.tsx';
import { WorkspaceForm, type WorkspaceFormProps } from '../workspace-form.tsx';
import { FixedSetting } from './fixed-setting.tsx';
import { ImageResolutionSelect } from './image-resolution-select.tsx';
import { type ParameterField, parameterFields } from './parameter-table.ts';

type ParameterFieldsProps = PricedForm & WorkspaceFormProps & { runtime: TaskRuntime };

/** The form of the product and detail workspace. */
export function ParameterFields(props: ParameterFieldsProps) {
  const { page, businessMode, imageModel, videoModel } = props;
  // Without the key, the old values would stay in state although the new model may not offer them.
  return <ParameterForm key={`${page} ${businessMode} ${imageModel} ${videoModel}`} {...props} />;
}

function ParameterForm(props: ParameterFieldsProps) {
  const { page, businessMode, imageModel, videoModel, runtime } = props;
  const fields = parameterFields(page, businessMode, imageModel, videoModel);
  // The initializer runs once per mount; later changes to the draft don't reach an open form.
  const [values, setValues] = useState(() => startValues(fields, loadFormDraft(page, businessMode)));
  // Looked up by label, since the full name varies with position, such as param_2_输出比例 or
  // param_10_输出比例. The fallbacks serve forms that lack the field: product and detail have no tier
  // to choose, so they are priced at 4K.
  const ratio = paramValue(values, '输出比例', page === 'detail' ? '3:4' : '1:1');
  const submitLabel = useSubmitLabel(props, {
    ratio,
    resolution: paramValue(values, '分辨率', '4K'),
    duration: paramValue(values, '视频时长', page === 'video' ? defaultVideoDuration(videoModel) : '6'),
    quotedModel: apiImageModel(imageModel),
  });

  return (
    <WorkspaceForm {...props} button={<SubmitActionButton label={submitLabel} runtime={runtime} />}>
      {fields.map((field) => (
        <Parameter
          key={field.name}
          field={field}
          imageModel={imageModel}
          value={values[field.name] ?? ''}
          onChange={(value) => setValues((known) => ({ ...known, [field.name]: value }))}
        />
      ))}
      {page === 'video' && !isSelectableVideoModel(videoModel) && (
        <FixedSetting label="画面比例" value="按照上传图片比例匹配" note="当前视频模型会跟随上传参考图比例。" />
      )}
      {(page === 'product' || page === 'detail') && (
        <FixedSetting
          label="分辨率"
          value={estimatedOutputSizeForPage(page, ratio, imageModel)}
          note="按最终单张预览估算，实际以服务端和本地处理结果为准。"
        />
      )}
    </WorkspaceForm>
  );
}

/** A draft may hold a choice that another model offered. */
function startValues(fields: readonly ParameterField[], { params, locked }: FormDraft): FormParams {
  const startValue = ({ name, value, options }: ParameterField) => {
    // A template value counts only if the draft also has the field. Testing with "in" lets a text
    // that was emptied stay empty.
    const kept = name in params ? (locked[name] ?? params[name]) : undefined;
    const offered = options?.map((option) => (typeof option === 'object' ? option.value : option));
    // With 8:1 in the draft and a model that offers only 1:1 and 3:4, the field starts at its own
    // value. Free texts and the tier have no options, so their draft value is taken unchecked.
    return kept === undefined || offered?.includes(kept) === false ? value : kept;
  };
  return Object.fromEntries(fields.map((field) => [field.name, startValue(field)]));
}

type ParameterProps = {
  field: ParameterField;
  imageModel: string;
  value: string;
  onChange: (value: string) => void;
};

function Parameter({ field, imageModel, value, onChange }: ParameterProps) {
  const { name, label, placeholder, options, isResolution } = field;
  // Has to come before the other branches: the tier field has no options and would end up as a
  // text field.
  if (isResolution) {
    return <ImageResolutionSelect name={name} imageModel={imageModel} defaultValue={value} onChange={onChange} />;
  }
  if (options) return <Select {...{ name, label, options, value, onChange }} />;
  // The label decides on the larger entry, so renaming 核心卖点, for instance, can turn it into a
  // single line.
  const TextEntry = /卖点|提示词|动作描述/.test(label) ? TextArea : TextField;
  return <TextEntry {...{ name, label, placeholder, value, onChange }} />;
}
