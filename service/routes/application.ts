import { data, type Routes, type ServiceContext } from '../app.ts';

/** The version that the service announces; null means that the client is up to date. */
export interface AnnouncedVersion {
  latest_version: string;
  download_url: string;
  force_update: boolean;
  title: string;
  changelog: string;
  size: number;
  sha256: string;
}

export function applicationRoutes(app: Routes, _context: ServiceContext, version: () => AnnouncedVersion | null): void {
  app.get('/client/app/version', (c) =>
    data(c, version() ?? { latest_version: c.req.query('currentVersion') ?? '', force_update: false }),
  );
  app.get('/client/feature-permissions', (c) =>
    c.json({
      code: 0,
      data: {
        feature_flags: {
          server_quote_v1: {
            image: { enabled: false, models: [] },
            video: { enabled: false, models: [] },
          },
        },
      },
    }),
  );
}
