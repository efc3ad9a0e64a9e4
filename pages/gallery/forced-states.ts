const states = ['hover', 'active', 'focus-visible'];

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
    const forced = states.reduce(
      (text, state) => text.replaceAll(`:${state}`, `[data-forced="${state}"]`),
      rule.selectorText,
    );
    if (forced !== rule.selectorText) rules.insertRule(`${forced} { ${rule.style.cssText} }`, index + 1);
  }
}
