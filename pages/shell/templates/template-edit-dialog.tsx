/*
 * Edits the name, the prompt areas and, for the main group, the combined prompt of a saved
 * template. The fields are filled once from the template and then live in local state until save
 * sends them together with base, the record the edit started from. After a failure the dialog
 * stays open with the text and takes base anew from the store. After a success it locks the
 * fields, shows the message for a moment and closes itself.
 */
import { useEffect, useState } from 'react';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { updateSavedTemplate } from '../../forms/templates/template-actions.ts';
import { editableTemplateCombinedPrompt, editableTemplateNotes } from '../../forms/templates/template-payload.ts';
import type { TemplateRecord } from '../../forms/templates/template-record.ts';
import type { TemplateClient } from '../../forms/templates/template-requests.ts';
import { savedTemplate } from '../../forms/templates/template-store.ts';
import { Button, CloseButton, Dialog, FieldGrid, Message, TextArea, TextField } from '../../ui/index.ts';

type TemplateEditDialogProps = {
  template: TemplateRecord;
  client: TemplateClient;
  onClose: () => void;
};

/**
 * Milliseconds between a successful save and the closing of the dialog, long enough to see the
 * message.
 */
const shownMs = 500;

export function TemplateEditDialog({ template, client, onClose }: TemplateEditDialogProps) {
  /** What the edit is based on. */
  const [base, setBase] = useState(template);
  const [name, setName] = useState(template.name);
  // Like the other fields, filled at mounting only: a new template prop doesn't replace what is
  // being edited.
  const [notes, setNotes] = useState(() => editableTemplateNotes(template.payload));
  const [combinedPrompt, setCombinedPrompt] = useState(() => editableTemplateCombinedPrompt(template.payload));
  const [isBusy, setIsBusy] = useState(false);
  const [message, setMessage] = useState<{ tone: 'success' | 'danger'; text: string }>();
  // One text for all fields makes the comparison one of content. A name changed and then changed
  // back gives the same text again, and closing asks nothing.
  const edited = JSON.stringify([name, notes, combinedPrompt]);
  // The setter is left out on purpose: the state keeps the text of the first render as the mark to
  // compare with.
  const [opened] = useState(edited);

  async function save() {
    setIsBusy(true);
    // Takes away the error of an earlier attempt before the new one starts.
    setMessage(undefined);
    try {
      // Sends base rather than the template prop, since a failed attempt may have replaced it with
      // a newer record.
      await updateSavedTemplate(client, base, name, notes, combinedPrompt);
      setMessage({ tone: 'success', text: '模板已保存' });
    } catch (error) {
      setMessage({ tone: 'danger', text: messageForSeller(error) });
      // When the template has changed on the service, the next save knows that.
      setBase(savedTemplate(base) ?? base);
    }
    // Comes after the message is set, so on success the fields go from busy to saved without a
    // moment in which they could be typed into.
    setIsBusy(false);
  }

  const isSaved = message?.tone === 'success';
  // The cleanup stops the timer when the dialog is closed by hand first, so onClose isn't called a
  // second time from here. A parent that passes a new onClose with each render starts the wait
  // again.
  useEffect(() => {
    if (!isSaved) return;
    const timer = setTimeout(onClose, shownMs);
    return () => clearTimeout(timer);
  }, [isSaved, onClose]);

  return (
    <Dialog
      title="编辑模板"
      note="可编辑模板名称、综合提示词和四个提示词区域，保存后按当前模板内容提交。"
      unsaved={
        !isSaved &&
        edited !== opened && { title: '模板还没有保存', body: '现在关闭，修改的内容不会保留。', stay: '继续编辑' }
      }
      size="l"
      locked={isBusy}
      onClose={onClose}
      actions={
        <>
          <CloseButton>取消</CloseButton>
          <Button kind="primary" busy={isBusy && '保存中'} disabled={isSaved} onClick={save}>
            保存修改
          </Button>
        </>
      }
    >
      <TextField label="模板名称" readOnly={isBusy || isSaved} value={name} onChange={setName} />
      {template.group === 'main' && (
        <TextArea
          label="综合提示词"
          placeholder="填写当前主图模板的综合提示词"
          readOnly={isBusy || isSaved}
          value={combinedPrompt}
          onChange={setCombinedPrompt}
        />
      )}
      <FieldGrid>
        {notes.map((note, place) => (
          <TextArea
            // biome-ignore lint/suspicious/noArrayIndexKey: the four areas never move
            key={place}
            label={`提示词区域 ${place + 1}`}
            placeholder={`填写第 ${place + 1} 个方案的客户补充要求`}
            readOnly={isBusy || isSaved}
            value={note}
            onChange={(text) => setNotes(notes.with(place, text))}
          />
        ))}
      </FieldGrid>
      {template.protectedTemplate && (
        <p className="hint">当前模板设置了保护标记；仍可编辑客户侧提示词区域，最终以服务端权限校验为准。</p>
      )}
      {message && (
        <Message tone={message.tone} bare>
          {message.text}
        </Message>
      )}
    </Dialog>
  );
}
