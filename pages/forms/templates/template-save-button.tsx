/*
 * Lets the seller name the form in use and save it as a template. A single string of state carries
 * the result: what saveCurrentFormAsTemplate returns, or the text made from an error it throws, is
 * shown in the dialog and also read by the code. A text that begins with 已保存 counts as success,
 * which colours the message, blocks another save and starts the timer that closes the dialog.
 */
import { useEffect, useRef, useState } from 'react';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { Button, CloseButton, Dialog, Message, onEnter, TextField } from '../../ui/index.ts';
import { saveCurrentFormAsTemplate } from './template-actions.ts';
import type { TemplateClient } from './template-requests.ts';

type TemplateSaveButtonProps = { page: string; businessMode: BusinessMode; apiClient: TemplateClient };

const shownMs = 700;

/** Saves the form around it under a name. */
export function TemplateSaveButton({ page, businessMode, apiClient }: TemplateSaveButtonProps) {
  const [isOpen, setIsOpen] = useState(false);
  const [name, setName] = useState('');
  const [message, setMessage] = useState('');
  const [isBusy, setIsBusy] = useState(false);
  const nameField = useRef<HTMLInputElement>(null);
  // The wording decides: 已保存：棚拍，云端稍后同步 is a success, while 当前没有可保存的… is shown as a danger and
  // leaves the dialog open.
  const isSaved = message.startsWith('已保存');

  useEffect(() => {
    if (!isSaved) return;
    const timer = setTimeout(() => {
      setIsOpen(false);
      setMessage('');
    }, shownMs);
    // Reopening the dialog before the 700 ms are over clears the message, so this cancels the old
    // timer, which would otherwise close it again.
    return () => clearTimeout(timer);
  }, [isSaved]);

  async function save() {
    // Enter in the name field gets here without the button, so a repeated press has to be stopped
    // here.
    if (isBusy || isSaved) return;
    setIsBusy(true);
    setMessage('');
    try {
      const outcome = await saveCurrentFormAsTemplate(apiClient, page, businessMode, name);
      // After a refusal or an error the name stays for the next try.
      if (outcome.startsWith('已保存')) setName('');
      setMessage(outcome);
    } catch (error) {
      setMessage(messageForSeller(error));
    }
    setIsBusy(false);
  }

  function open() {
    setMessage('');
    setIsOpen(true);
  }
  return (
    <>
      <Button onClick={open}>保存模板</Button>
      {isOpen && (
        <Dialog
          title="保存模板"
          note="请输入模板名称，保存后可在模板库中读取或删除。"
          unsaved={false} // the name is still there the next time
          size="s"
          locked={isBusy}
          focus={nameField}
          onClose={() => setIsOpen(false)}
          actions={
            <>
              <CloseButton>取消</CloseButton>
              <Button kind="primary" busy={isBusy && '保存中'} onClick={save}>
                确认保存
              </Button>
            </>
          }
        >
          {/* Without a field name, or it would be saved with the form. */}
          <TextField
            ref={nameField}
            aria-label="模板名称"
            placeholder="模板名称"
            value={name}
            onChange={setName}
            onKeyDown={onEnter(save)}
          />
          <Message tone={isSaved ? 'success' : 'danger'} bare>
            {message}
          </Message>
        </Dialog>
      )}
    </>
  );
}
