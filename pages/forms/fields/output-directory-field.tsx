import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { desktopBridge } from '../../core/base/desktop.ts';
import { defaultOutputRootChangeEvent } from '../../core/base/storage-keys.ts';
import { defaultOutputDir, initialOutputDir, rememberOutputDir } from '../../core/tasks/output-folders.ts';
import { Button, classes, Field, TextField } from '../../ui/index.ts';
import s from './output-directory-field.module.css';

type OutputDirectoryFieldProps = {
  page: string;
  businessMode: BusinessMode;
  name?: string;
  /** Held by the page. Left out, the field keeps its own folder. */
  value?: string;
  /** `isChosen` is false for folders that nobody has chosen, or not yet. Takes the setter of `useToolOutputDir` as it is. */
  onValueChange?: (folder: string, isChosen: boolean) => void;
  disabled?: boolean;
  hint?: ReactNode;
};

/** Where the results of a page go: the folder last picked for it, else the one below the default root. */
export function OutputDirectoryField(props: OutputDirectoryFieldProps) {
  const { page, businessMode, name = 'param_output_dir_输出目录', value, onValueChange, disabled, hint } = props;
  const [own, setOwn] = useState('');
  const folder = value ?? own;
  /** Another object for each page and mode, so that a late answer is known to be for an earlier one. */
  const place = useRef({});
  /** Half a path is no choice. */
  const typed = useRef(false);

  function show(next: string, isChosen: boolean) {
    setOwn(next);
    typed.current = false;
    if (isChosen) rememberOutputDir(page, businessMode, next);
    onValueChange?.(next, isChosen);
  }
  const showUnasked = useEffectEvent((next: string) => show(next, false));

  useEffect(() => {
    const here = {};
    place.current = here;
    const initial = () => initialOutputDir(page, businessMode);
    const showInitial = () => showUnasked(initial());
    showInitial();
    if (!initial()) {
      const account = currentAccountScope();
      const showBelow = (root: string) => {
        const isWanted = place.current === here && isAccountScopeCurrent(account) && !initial() && !typed.current;
        if (root && isWanted) showUnasked(defaultOutputDir(page, businessMode, root));
      };
      // Without a system folder the field stays empty, and the seller picks one.
      desktopBridge()
        ?.getDefaultOutputRoot?.()
        .then(showBelow, () => undefined);
    }
    window.addEventListener(defaultOutputRootChangeEvent, showInitial);
    return () => {
      place.current = {};
      window.removeEventListener(defaultOutputRootChangeEvent, showInitial);
    };
  }, [page, businessMode]);

  async function choose() {
    const here = place.current;
    const account = currentAccountScope();
    const chosen = await desktopBridge()
      ?.selectDirectory?.(folder)
      .catch(() => '');
    if (chosen && place.current === here && isAccountScopeCurrent(account)) show(chosen, true);
  }

  return (
    <Field label="输出目录" hint={hint}>
      {(ids) => (
        <div className={s.row}>
          <TextField
            {...ids}
            className={classes(s.folder, canCutAtFront(folder) ? s.cutAtFront : undefined)}
            name={name}
            value={folder}
            title={folder}
            disabled={disabled}
            spellCheck={false}
            onChange={(text) => {
              show(text, false);
              typed.current = true;
            }}
            onBlur={() => typed.current && show(folder, true)}
          />
          <Button disabled={disabled} onClick={choose}>
            选择
          </Button>
        </div>
      )}
    </Field>
  );
}

/**
 * The last folder is what matters, so a long path loses its front until it is written in. Written from right to left for
 * that, the line would move signs at its ends to the other side.
 */
function canCutAtFront(path: string): boolean {
  return /^\p{L}.*[\p{L}\p{N}]$/u.test(path);
}
