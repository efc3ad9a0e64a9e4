import { useEffect, useState } from 'react';
import { taskStoreChangeEvent, taskStoreFullEvent } from '../../core/tasks/store/task-store.ts';

type Warning = 'none' | 'shown' | 'read';

/** Whether the seller is to hear that tasks can't be stored. Once read, it comes back only after it was over. */
export function useFullTaskStore() {
  const [warning, setWarning] = useState<Warning>('none');

  useEffect(() => {
    const warn = () => setWarning((known) => (known === 'none' ? 'shown' : known));
    const end = () => setWarning('none');
    window.addEventListener(taskStoreFullEvent, warn);
    window.addEventListener(taskStoreChangeEvent, end);
    return () => {
      window.removeEventListener(taskStoreFullEvent, warn);
      window.removeEventListener(taskStoreChangeEvent, end);
    };
  }, []);

  return { isFull: warning === 'shown', dismiss: () => setWarning('read') };
}
