/** The app as it was exported for browsers. */
import { serveStatic } from '@hono/node-server/serve-static';
import { Hono } from 'hono';

export function createExportRoutes(webRoot: string) {
  const app = new Hono();
  // A rebuilt app shows at once: only files whose names change with their content are kept by browsers.
  app.get('*', async (c, next) => {
    await next();
    const isHashed = /[.-][0-9a-f]{32}\.\w+$/.test(c.req.path);
    c.header('Cache-Control', isHashed ? 'public, max-age=31536000, immutable' : 'no-cache');
  });
  app.get('*', serveStatic({ root: webRoot }));
  // The app finds its own way from any address that is no file.
  const serveIndexPage = serveStatic({ root: webRoot, path: 'index.html' });
  app.get('*', (c, next) => (/\.\w+$/.test(c.req.path) ? next() : serveIndexPage(c, next)));
  return app;
}
