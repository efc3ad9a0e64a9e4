/*
 * Leads to the web page for registration. The phone number brought from another view can be read
 * here but not changed.
 */
import { phoneParam } from '../../core/base/external-links.ts';
import type { SignInViewProps } from './auth-shell.tsx';
import { WebPageView } from './web-page-view.tsx';

export function RegistrationView(props: SignInViewProps) {
  // An empty result selects the sentence that says no number goes along; the query then carries an
  // empty phone.
  const phone = phoneParam(props.prefillPhone);
  return (
    <WebPageView
      {...props}
      title="注册账号"
      heading="网页注册入口"
      text={
        <>
          <p>点击下方按钮打开注册页面。注册成功后会返回Pelorin，手机号会带回登录页。</p>
          <p>{phone ? `预填手机号：${phone}` : '当前没有可预填手机号，可直接在网页里填写。'}</p>
        </>
      }
      action="打开网页注册"
      page={{ path: '/account/register/page', query: { phone } }}
    />
  );
}
