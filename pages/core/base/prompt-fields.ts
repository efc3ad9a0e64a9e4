/** A field "prompt_…_mini" is a compact copy of the field without that ending. */
export function promptFieldBaseName(name: string): string {
  return /^prompt_.*_mini$/s.test(name) ? name.slice(0, -'_mini'.length) : name;
}

/** The name behind "prompt_" is the field's label when it was written for people. */
export function promptFieldLabel(name: string): string {
  const label = name
    .replace(/^prompt_/, '')
    .replace(/_mini$/, '')
    .trim();
  if (/^\d+$/.test(label)) return `提示词 ${label}`;
  return /^[\p{Script=Han}\d\s（）()、，,.！!：:]+$/u.test(label) ? label : '提示词';
}
