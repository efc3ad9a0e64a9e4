/*
 * Offers the way to the web page where a password is reset; nothing is reset here. An optional
 * phone number can be typed and goes along in the page's query.
 */
import { useState } from 'react';
import { phoneParam } from '../../core/base/external-links.ts';
import { TextField } from '../../ui/index.ts';
import type { SignInViewProps } from './auth-shell.tsx';
import { WebPageView } from './web-page-view.tsx';

export function RecoveryView(props: SignInViewProps) {
  // Read once, at mounting. What is typed stays raw in the field and goes through phoneParam again
  // when the query is built.
  const [phone, setPhone] = useState(() => phoneParam(props.prefillPhone));
  return (
    <WebPageView
      {...props}
      title="找回密码"
      heading="网页找回密码入口"
      text={<p>点击下方按钮打开找回密码页面。完成后会返回Pelorin，请重新登录。</p>}
      action="打开网页找回密码"
      page={{ path: '/account/password/page', query: { scene: 'reset_password', phone: phoneParam(phone) } }}
    >
      <TextField
        aria-label="手机号"
        name="phone"
        placeholder="手机号（可选）"
        size="l"
        value={phone}
        onChange={setPhone}
      />
    </WebPageView>
  );
}
