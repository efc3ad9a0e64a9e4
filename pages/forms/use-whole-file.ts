import { useEffect, useState } from 'react';

/** An address under which the page can play a picked film or sound. It ends with its user. */
export function useWholeFile(file: File | null | undefined): string | undefined {
  const [made, setMade] = useState<{ file: File; address: string }>();
  useEffect(() => {
    if (!file) return undefined;
    const address = URL.createObjectURL(file);
    setMade({ file, address });
    return () => {
      setMade(undefined);
      URL.revokeObjectURL(address);
    };
  }, [file]);
  return made && made.file === file ? made.address : undefined;
}
