import { TextField } from '../../ui/index.ts';

/** A setting that the seller can read but not change. */
export function FixedSetting({ label, value, note }: { label: string; value: string; note?: string }) {
  return <TextField label={label} value={value} title={value} hint={note} readOnly onChange={() => undefined} />;
}
