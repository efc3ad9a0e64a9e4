/*
 * Collects a new ticket and hands it to `onSubmit`. The draft lives in this component, while
 * `busy` and `outcome` come from outside. A blank title or description goes to `onRefuse` and
 * nothing is sent. The draft is emptied only when `onSubmit` resolves to true, so what was typed
 * survives a failed sending.
 */
import { useId, useState } from 'react';
import { type TicketType, ticketTypeLabels } from '../../core/base/ticket-fields.ts';
import { Button, Check, Panel, Select, TextArea, TextField } from '../../ui/index.ts';
import { type Outcome, OutcomeMessage } from '../outcome.tsx';
import { Attachments } from './attachments.tsx';
import { ticketNeedsDiagnosticLog } from './diagnostics/diagnostic-log.ts';
import type { NewTicket } from './send-ticket.ts';
import s from './tickets.module.css';

/**
 * `Object.entries` gives its keys as plain strings, hence the cast back to the ticket type.
 */
const types = Object.entries(ticketTypeLabels).map(([value, label]) => ({ value: value as TicketType, label }));

/**
 * Serves as the first draft and again after each ticket that was taken. Its title is filled in, so
 * only the description must be typed before it can be sent.
 */
const emptyTicket: NewTicket = {
  type: 'generation_failed',
  title: '生成失败',
  content: '',
  relatedTaskId: '',
  attachLog: true,
  files: [],
};

type TicketFormProps = {
  /**
   * Disables both submit buttons but leaves the fields open for typing.
   */
  busy: boolean;
  outcome: Outcome | undefined;
  onRefuse: (text: string) => void;
  /** True when the ticket was taken. */
  onSubmit: (ticket: NewTicket) => Promise<boolean>;
};

export function TicketForm({ busy, outcome, onRefuse, onSubmit }: TicketFormProps) {
  const [ticket, setTicket] = useState(emptyTicket);
  // Ties the button in the panel's head, which stands outside the form element, to the form. Both
  // buttons so run the same submit handler.
  const id = useId();
  // Covers only this form's own sending: it makes the fields inert, so the draft can't change
  // under way, and switches the word on both buttons.
  const [sending, setSending] = useState(false);
  // Merges into the latest draft rather than the rendered one, so two changes before the next
  // render both remain.
  const change = (fields: Partial<NewTicket>) => setTicket((typed) => ({ ...typed, ...fields }));

  async function submit() {
    // Trimming only decides whether something was written. The ticket is passed on as typed,
    // blanks included.
    if (!ticket.title.trim() || !ticket.content.trim()) return onRefuse('请填写工单标题和问题描述。');
    setSending(true);
    // `onSubmit` has to report a failure as false and not by rejecting, because `sending` is taken
    // back only after it has resolved.
    if (await onSubmit(ticket)) setTicket(emptyTicket);
    setSending(false);
  }

  const submitWord = sending ? '正在提交' : '提交工单';
  return (
    <Panel
      title="创建工单"
      actions={
        <Button type="submit" form={id} kind="quiet" size="s" disabled={busy}>
          {submitWord}
        </Button>
      }
    >
      <form
        id={id}
        className={s.form}
        inert={sending}
        onSubmit={(event) => {
          // Keeps the browser from submitting the form itself, which would load a page.
          event.preventDefault();
          void submit();
        }}
      >
        <div className={s.fields}>
          <Select
            label="工单类型"
            value={ticket.type}
            options={types}
            onChange={(type) => change({ type, attachLog: ticketNeedsDiagnosticLog(type) })}
          />
          <TextField
            label="工单标题"
            placeholder="工单标题"
            value={ticket.title}
            onChange={(title) => change({ title })}
          />
          <TextField
            label="关联任务 ID（可选）"
            placeholder="关联任务 ID，可选"
            value={ticket.relatedTaskId}
            onChange={(relatedTaskId) => change({ relatedTaskId })}
          />
        </div>
        <TextArea
          label="问题描述"
          placeholder="请描述问题、扣点异常或需要咨询的内容"
          value={ticket.content}
          onChange={(content) => change({ content })}
        />
        <Attachments files={ticket.files} onChange={(files) => change({ files })} />
        {ticketNeedsDiagnosticLog(ticket.type) && (
          <Check checked={ticket.attachLog} onChange={(attachLog) => change({ attachLog })}>
            附加本地诊断日志（已脱敏，不包含密码、token、生成要求全文和完整素材链接）
          </Check>
        )}
        <Button type="submit" kind="primary" disabled={busy}>
          {submitWord}
        </Button>
        <OutcomeMessage outcome={outcome} />
      </form>
    </Panel>
  );
}
