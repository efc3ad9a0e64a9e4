import { useLayoutEffect, useState } from 'react';
import { useStore } from 'zustand';
import { createNotice, type Notice } from '../core/tasks/notice.ts';

/** The page's notice, with what it says now. `form` names whatever on the page a sentence may speak of. */
export function useNotice<Form extends object>(form: Form, given?: Notice<keyof Form & string>) {
  const [own] = useState(() => createNotice<keyof Form & string>());
  const notice = given ?? own;
  useLayoutEffect(() => notice.follow(form));
  return { ...notice, ...useStore(notice.said) };
}
