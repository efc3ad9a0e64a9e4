/*
 * Loads the account's templates once when the panel opens and splits them into own and system ones
 * by tab. Switching tabs filters the list already read, without asking again. Choosing a card
 * closes the panel and shows a short message with the template's name.
 */
import { LayoutTemplate } from 'lucide-react';
import { useEffect, useState } from 'react';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { isDrawableAddress } from '../../core/base/drawable-address.ts';
import { type Fields, readFirstText } from '../../core/base/read-first.ts';
import { templatesFromReply } from '../../core/base/reply-lists.ts';
import { Icon, Message, Picture, Tabs } from '../../ui/index.ts';
import { useCanvas } from '../workspace/open-canvas.tsx';
import { CanvasFloatingPanel } from './canvas-floating-panel.tsx';
import s from './canvas-template-panel.module.css';

const tabs = [
  { value: 'own', label: '我的模版' },
  { value: 'system', label: '系统模版' },
] as const;

/** The templates of the account. */
export function CanvasTemplatePanel({ onClose }: { onClose: () => void }) {
  const canvas = useCanvas();
  const [tab, setTab] = useState<'own' | 'system'>('own');
  // Templates stay undefined until the reply, which tells loading apart from an empty list. List
  // and error are set together, so the two can't disagree.
  const [{ templates, error }, setRead] = useState<{ templates?: readonly Fields[]; error: string }>({ error: '' });

  useEffect(() => {
    let isOpen = true;
    // A reply that arrives after the panel has closed, or for a former canvas, is dropped.
    const show = (read: { templates: readonly Fields[]; error: string }) => isOpen && setRead(read);
    // Entries with a deletion mark are left out here, before either tab sees them. A failure sets
    // an empty list, which ends the loading message and lets the error show on both tabs.
    canvas.listTemplates().then(
      (reply) => show({ templates: templatesFromReply(reply).filter((entry) => !entry.deleted_at), error: '' }),
      (failure) => show({ templates: [], error: messageForSeller(failure, '模版加载失败') }),
    );
    return () => {
      isOpen = false;
    };
  }, [canvas]);

  // A protected template belongs to the system tab; one where the mark is missing or false counts
  // as the account's own. Before the reply this is empty.
  const shown = templates?.filter((entry) => Boolean(entry.protected_template) === (tab === 'system')) ?? [];
  return (
    <CanvasFloatingPanel title="模板库" onClose={onClose} className={s.panel}>
      <h3 className="hint">云端模板</h3>
      <Tabs aria-label="模版来源" value={tab} options={tabs} onChange={setTab} />
      {!templates && <Message busy>加载中…</Message>}
      {templates &&
        shown.length === 0 &&
        (error ? <Message tone="danger">{error}</Message> : <p className="hint">暂无模版</p>)}
      <ul className={s.templates}>
        {shown.map((template) => (
          <TemplateCard
            key={String(template.id)}
            template={template}
            onUse={(name) => {
              // The panel goes first; the message belongs to the canvas and doesn't need it.
              onClose();
              canvas.sayForAMoment(`已选择模版「${name}」`);
            }}
          />
        ))}
      </ul>
    </CanvasFloatingPanel>
  );
}

function TemplateCard({ template, onUse }: { template: Fields; onUse: (name: string) => void }) {
  // The fallback also serves as the label, the title and the name passed to onUse.
  const name = readFirstText(template, ['name']) || '未命名模版';
  // The payload's addresses are tried first, its cover before its general preview, then the cover
  // on the template itself.
  const cover =
    readFirstText(template.payload, ['cover_preview_url', 'preview_url']) ||
    readFirstText(template, ['cover_preview_url']);
  // An address that can't be drawn, or none, gives an icon in place of the picture, so the card
  // can still be chosen.
  return (
    <li>
      <Picture alt={`使用模版：${name}`} onOpen={() => onUse(name)}>
        {isDrawableAddress(cover) ? (
          <img src={cover} alt="" loading="lazy" />
        ) : (
          <span>
            <Icon of={LayoutTemplate} size={24} />
          </span>
        )}
      </Picture>
      <span className="cut" title={name}>
        {name}
      </span>
    </li>
  );
}
