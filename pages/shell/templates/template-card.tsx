/*
 * Shows one saved template with its prompt preview, workspace and time of saving, and offers to
 * read, edit or delete it. Reading and deleting run as actions of a FeedbackButton, while editing
 * is passed up through onEdit. The card keeps no state of its own and changes no list; that is
 * left to the code around it.
 */
import { localTimeText } from '../../core/base/local-time.ts';
import { FeedbackButton } from '../../forms/feedback-button.tsx';
import { rememberTemplateSelection } from '../../forms/templates/apply-template.ts';
import { deleteSavedTemplate } from '../../forms/templates/template-actions.ts';
import type { TemplateRecord } from '../../forms/templates/template-record.ts';
import type { TemplateClient } from '../../forms/templates/template-requests.ts';
import { Button, Card, Tag, useConfirm } from '../../ui/index.ts';
import s from './template-library.module.css';
import { TemplatePromptPreview } from './template-prompt-preview.tsx';

/**
 * The version is a position, not the template's revision: the first card reads V1, and a card's
 * number changes when its place does.
 */
type TemplateCardProps = {
  template: TemplateRecord;
  /** Its place in the list, from 1. */
  version: number;
  client: TemplateClient;
  onEdit: (template: TemplateRecord) => void;
};

export function TemplateCard({ template, version, client, onEdit }: TemplateCardProps) {
  const confirm = useConfirm();

  async function remove(): Promise<string> {
    // Declining is an ordinary result with its own words, not an error, and nothing is sent.
    if (!(await confirm({ title: '确定删除这个模板吗？', body: template.name, action: '删除', danger: true })))
      return '已取消';
    // If this fails, the rejection goes on to the button's action, and the words for success are
    // not returned.
    await deleteSavedTemplate(client, template);
    return '已删除';
  }

  return (
    <Card
      picture={<TemplatePromptPreview template={template} />}
      title={template.name}
      badge={<Tag>V{version}</Tag>}
      waiting
      actions={
        <>
          <FeedbackButton className={s.read} kind="quiet" size="xs" action={() => rememberTemplateSelection(template)}>
            读取
          </FeedbackButton>
          <Button kind="quiet" size="xs" onClick={() => onEdit(template)}>
            编辑
          </Button>
          <FeedbackButton kind="quiet" size="xs" danger action={remove}>
            删除
          </FeedbackButton>
        </>
      }
    >
      <p>适用：{template.workspace}</p>
      <p className="num">保存时间：{localTimeText(template.createdAt)}</p>
    </Card>
  );
}
