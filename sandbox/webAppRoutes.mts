/** Serves the web export of the app. */
import { serveStatic } from '@hono/node-server/serve-static';
import { Hono } from 'hono';

export function createWebAppRoutes(webRoot: string) {
  const app = new Hono();
  // Browsers may only cache files whose names contain a hash of their content. If a browser cached the other files, it
  // would show an old version of the app after a new build.
  app.get('*', async (c, next) => {
    await next();
    const isHashed = /[.-][0-9a-f]{32}\.\w+$/.test(c.req.path);
    c.header('Cache-Control', isHashed ? 'public, max-age=31536000, immutable' : 'no-cache');
  });
  app.get('*', serveStatic({ root: webRoot }));
  // A path without a file extension belongs to a screen of the app. Return the index page, because the app chooses the
  // screen itself.
  const serveIndexPage = serveStatic({ root: webRoot, path: 'index.html' });
  app.get('*', (c, next) => {
    const isFile = /\.\w+$/.test(c.req.path);
    return isFile ? next() : serveIndexPage(c, next);
  });
  return app;
}
