import tls from 'node:tls';

/** Since Node 22.19; Electron has it, the oldest Node that runs the program doesn't. */
interface TrustedCertificates {
  getCACertificates(kind: 'default' | 'system'): string[];
  setDefaultCACertificates(certificates: string[]): void;
}

/**
 * Virus scanners and company networks that read HTTPS sign with a certificate of their own. Windows trusts it, and so do
 * pages; Node has to be told. To be called before the first connection.
 */
export function trustSystemCertificates(): void {
  const { getCACertificates, setDefaultCACertificates } = tls as unknown as TrustedCertificates;
  try {
    // Most are in both, and reading each takes its time.
    const certificates = new Set([...getCACertificates('default'), ...getCACertificates('system')]);
    setDefaultCACertificates([...certificates]);
  } catch {
    // Most sellers need none of them.
  }
}
