/*
 * Asks the user by running zenity and reading its exit code and output, and gives addresses and
 * paths to the system's opener. Dismissing a dialog is no error: it yields an empty list, an empty
 * text, the cancel button or -1. A missing zenity rejects instead.
 */
import { spawn } from 'node:child_process';
import type { MenuItem, PickOptions, Platform } from '../platform.ts';

/** The person at the desk: who answers what the browser can't ask. */
export interface Desk extends Pick<Platform, 'pickOpen' | 'pickSave' | 'ask'> {
  /** Index of the chosen item, -1 when dismissed. */
  choose(items: MenuItem[]): Promise<number>;
  /** Opens an address or path; the error text, '' when it is open. */
  open(target: string): Promise<string>;
}

/** Asks on the screen: with zenity, which desktops of Linux have or install, and the system's own opener. */
export const screenDesk: Desk = {
  async pickOpen({ folder, many, ...options }) {
    // With a slash at its end, the path is opened as the folder to start in, not selected within
    // its parent.
    const start = folder && options.path ? { ...options, path: `${options.path}/` } : options;
    const chosen = await zenity([
      ...fileArguments(start),
      ...(folder ? ['--directory'] : []),
      ...(many ? ['--multiple', '--separator=\n'] : []),
    ]);
    return chosen.pressedOk ? chosen.text.split('\n') : [];
  },

  async pickSave(options) {
    const chosen = await zenity([...fileArguments(options), '--save', '--confirm-overwrite']);
    return chosen.pressedOk ? chosen.text : '';
  },

  async ask({ kind, title, message, detail, buttons, cancel }) {
    const text = [message, detail].filter(Boolean).join('\n\n');
    const cancelLabel = buttons[cancel] ?? '';
    // The first button that doesn't cancel becomes OK, the others extra buttons. With Save,
    // Discard, Cancel and cancel = 2, Save ends with code 0 and gives 0; Discard prints its label
    // and gives 1; closing the dialog prints nothing and gives 2.
    const [first, ...more] = buttons.filter((_label, index) => index !== cancel);
    const choices = first
      ? [
          ...['--question', `--icon-name=dialog-${kind}`, '--default-cancel'],
          ...[`--ok-label=${first}`, `--cancel-label=${cancelLabel}`],
          ...more.map((label) => `--extra-button=${label}`),
        ]
      : [`--${kind === 'question' ? 'info' : kind}`, `--ok-label=${cancelLabel}`];
    const pressed = await zenity([`--title=${title}`, `--text=${text}`, '--no-markup', ...choices]);
    if (first && pressed.pressedOk) return buttons.indexOf(first);
    return pressed.text ? buttons.indexOf(pressed.text) : cancel;
  },

  async choose(items) {
    const labels = items.filter(({ enabled }) => enabled !== false).map(({ label }) => label);
    const chosen = await zenity(['--list', '--hide-header', '--column=', ...labels]);
    // The index counts disabled items too, though they aren't shown: if the first of two is
    // disabled, choosing the other gives 1.
    return chosen.pressedOk ? items.findIndex(({ label }) => label === chosen.text) : -1;
  },

  open(target) {
    const [command, ...args] = opener;
    // Detached and unreferenced, the opener can outlive the host and doesn't keep it running.
    const child = spawn(command, [...args, target], { stdio: 'ignore', detached: true });
    child.unref();
    // The first of the three outcomes settles the promise; later ones change nothing.
    return new Promise((resolve) => {
      child.on('error', () => resolve(`cannot open ${target}`));
      child.on('exit', (code) => resolve(code === 0 ? '' : `cannot open ${target}`));
      // Some openers stay for as long as what they have opened.
      setTimeout(() => resolve(''), openerPatience);
    });
  },
};

const openers: Partial<Record<NodeJS.Platform, [string, ...string[]]>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
};
const opener = openers[process.platform] ?? ['xdg-open'];
const openerPatience = 3_000;

function fileArguments({ title, path, filters = [] }: PickOptions): string[] {
  // The name Images with png and jpg becomes "Images | *.png *.jpg".
  const patterns = filters.map(({ name, extensions }) => `${name} | ${extensions.map((one) => `*.${one}`).join(' ')}`);
  return [
    ...['--file-selection', `--title=${title}`],
    ...(path ? [`--filename=${path}`] : []),
    ...patterns.map((pattern) => `--file-filter=${pattern}`),
  ];
}

async function zenity(args: string[]): Promise<{ pressedOk: boolean; text: string }> {
  const { code, text } = await run('zenity', args);
  if (code === undefined) throw new Error('Dialogs need the program zenity; please install it.');
  return { pressedOk: code === 0, text: text.replace(/\n$/, '') };
}

/** The exit code is undefined when there is no such program. */
function run(command: string, args: string[]): Promise<{ code?: number; text: string }> {
  return new Promise((resolve) => {
    const child = spawn(command, args, { stdio: ['ignore', 'pipe', 'ignore'] });
    let text = '';
    // Decoding in the stream keeps characters whole whose bytes arrive in two pieces.
    child.stdout.setEncoding('utf8').on('data', (piece) => {
      text += piece;
    });
    child.on('error', () => resolve({ text }));
    // Waits for close, not exit, so that all output has been read. A process ended by a signal has
    // no code and counts as 1, because undefined stands for a missing program.
    child.on('close', (code) => resolve({ code: code ?? 1, text }));
  });
}
