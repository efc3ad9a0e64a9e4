import { type ReactNode, useEffect, useRef } from 'react';

const states = /:(hover|active|focus|focus-visible|focus-within)(?![-\w])/g;

/** Lets `data-forced="hover"` show the looks that otherwise need a pointer or the keyboard. */
export function copyStateRules() {
  for (const sheet of document.styleSheets) copyWithin(sheet);
}

/** Each copy stands right behind its rule, so that the order of the style sheet decides as usual. */
function copyWithin(rules: CSSStyleSheet | CSSGroupingRule) {
  for (let index = rules.cssRules.length - 1; index >= 0; index--) {
    const rule = rules.cssRules[index];
    if (rule instanceof CSSLayerBlockRule) copyWithin(rule);
    if (!(rule instanceof CSSStyleRule) || rule.selectorText.includes('::')) continue;
    const forced = rule.selectorText.replaceAll(states, '[data-forced~="$1"]');
    if (forced !== rule.selectorText) rules.insertRule(`${forced} { ${rule.style.cssText} }`, index + 1);
  }
}

/** Forces states upon parts of a control, each found by its selector. */
export function Forced({ parts, children }: { parts: Record<string, string>; children: ReactNode }) {
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => {
    for (const [selector, state] of Object.entries(parts)) {
      box.current?.querySelector(selector)?.setAttribute('data-forced', state);
    }
  });
  return (
    <div ref={box} style={{ display: 'contents' }}>
      {children}
    </div>
  );
}
