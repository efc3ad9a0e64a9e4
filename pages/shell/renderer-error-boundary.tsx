/*
 * Draws its children until one of them throws while React renders them, then logs the error and
 * shows a card whose button reloads the page. Errors in event handlers and rejected promises don't
 * come here, as React passes on neither.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react';
import { Button } from '../ui/index.ts';
import s from './renderer-error-boundary.module.css';

/** What is left when drawing fails anywhere. After a reload the user signs in again. */
export class RendererErrorBoundary extends Component<{ children: ReactNode }, { hasFailed: boolean }> {
  /**
   * Nothing sets this back to false, so only a reload leaves the card.
   */
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    console.error('[renderer-error]', error, componentStack);
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children;
    return (
      <main className={s.window}>
        <section className={s.card} role="alert">
          <h1>界面需要重新加载</h1>
          <p>界面暂时无法显示，请重新加载后重试。</p>
          <Button kind="primary" onClick={() => location.reload()}>
            重新加载
          </Button>
        </section>
      </main>
    );
  }
}
