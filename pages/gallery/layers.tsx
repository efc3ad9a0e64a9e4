/*
 * Shows what can lie above a page: menu, context menu, popover, tooltip, confirmation, dialog and
 * viewer, each opened from one line of buttons. Whatever is chosen there ends as a short text in
 * `answer` at the end of that line, so a handler can be seen to have run. Nothing is really
 * copied, deleted or downloaded.
 */
import { Copy, FolderPlus, Info, Trash2 } from 'lucide-react';
import { useState } from 'react';
import {
  Button,
  ContextMenu,
  Dialog,
  LinkButton,
  Menu,
  type MenuItems,
  Message,
  Notices,
  Popover,
  Steps,
  TextField,
  Tooltip,
  useConfirm,
  Viewer,
} from '../ui/index.ts';
import { picture } from './pictures.ts';
import { Line, Row } from './row.tsx';

const pictures = ['shoes-mint', 'kettle', 'lamp-red'];

export function Layers() {
  // One state for both layers, so dialog and viewer can't be open together. Undefined means that
  // neither is.
  const [open, setOpen] = useState<'dialog' | 'viewer'>();
  const [answer, setAnswer] = useState('');
  // Counts from 1, as the viewer shows it, so the list is read at `position - 1`: position 1 is
  // shoes-mint, position 3 is lamp-red. Outside the list the name falls back to an empty string.
  const [position, setPosition] = useState(1);
  const confirm = useConfirm();
  const close = () => setOpen(undefined);
  // The same entries serve the button's menu and the context menu. `ask` is declared further down,
  // so the delete entry has to wrap it in a function: naming it here directly would read the
  // constant before it is set and throw at the first render.
  const items: MenuItems = [
    { label: '创建副本', icon: Copy, note: 'Ctrl+D', run: () => setAnswer('已创建副本') },
    { label: '复制节点信息', icon: Info, run: () => setAnswer('已复制') },
    { label: '保存到资产库', icon: FolderPlus, disabled: true, run: () => undefined },
    'line',
    { label: '删除', icon: Trash2, danger: true, run: () => ask() },
  ];
  // Waits until the question is answered, then reports a yes as 已删除 and anything falsy as 已取消. It
  // is reached from the red button, from both menus and from the dialog, where the question comes
  // up while that dialog is still open.
  const ask = async () => {
    const yes = await confirm({
      title: '确定要删除这个子账号吗？',
      body: '删除后该子账号将不能登录和提交生成任务，但历史任务和扣点记录会保留。',
      action: '确认删除',
      danger: true,
    });
    setAnswer(yes ? '已删除' : '已取消');
  };
  return (
    <Row title="浮层" rule="菜单、提示、对话框。">
      <Line>
        <Menu trigger={<Button>更多</Button>} items={items} />
        <ContextMenu items={items}>
          <Button kind="quiet">右键菜单</Button>
        </ContextMenu>
        <Popover label="公告中心" trigger={<Button>公告中心</Button>}>
          <Notices
            title="公告中心"
            note="1 条未读"
            actions={
              <Button kind="quiet" size="xs">
                全部已读
              </Button>
            }
            onOpen={(notice) => setAnswer(notice.title)}
            notices={[
              {
                id: '1',
                title: '工单有新回复',
                kind: '工单',
                text: '管理员已回复你的工单，请到工单中心查看。',
                time: '刚刚',
                unread: true,
              },
              {
                id: '2',
                title: '视频生成维护完成',
                kind: '公告',
                text: '视频生成已恢复，排队中的任务会继续处理。',
                time: '3/18 09:30',
                unread: false,
              },
            ]}
          />
        </Popover>
        <Tooltip text="额度刷新失败，请重试">
          <Button>提示</Button>
        </Tooltip>
        <Button onClick={() => setOpen('dialog')}>对话框</Button>
        <Button danger onClick={ask}>
          删除子账号
        </Button>
        <Button onClick={() => setOpen('viewer')}>预览</Button>
        <span className="muted">{answer}</span>
      </Line>
      {open === 'dialog' && (
        <Dialog
          title="发现新版本"
          note="当前版本 2.2.015 → 最新版本 2.3.0"
          unsaved={false}
          onClose={close}
          aside={<LinkButton onClick={close}>稍后再说</LinkButton>}
          actions={
            <>
              <Button onClick={ask}>退出软件</Button>
              <Button kind="primary">下载安装包</Button>
            </>
          }
        >
          <Steps
            steps={[
              { label: '先下载安装包', note: '点击“下载安装包”，在浏览器中完成下载。下载时可以继续使用软件。' },
              { label: '保存工作并退出软件', note: '确认下载完成，保存正在编辑的内容，再点击“退出软件”。' },
            ]}
          />
          <TextField label="当前默认路径" readOnly value="C:\Users\admin\Pictures\Pelorin" onChange={() => undefined} />
          <Message tone="info">已打开下载页面。请等待下载完成，保存工作后再退出软件并安装。</Message>
        </Dialog>
      )}
      {open === 'viewer' && (
        <Viewer title="图片生成" position={position} count={pictures.length} onMove={setPosition} onClose={close}>
          <img src={picture(pictures[position - 1] ?? '')} alt={`图片生成 第 ${position} 张`} />
        </Viewer>
      )}
    </Row>
  );
}
