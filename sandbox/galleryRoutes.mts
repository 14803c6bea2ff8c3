/** Serves the gallery, a page on which developers see all widgets. */
import { Hono } from 'hono';

const page = `<!doctype html>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width,initial-scale=1">
<link rel="icon" href="data:,">
<title>Gallery</title>
<style>html,body{height:100%;margin:0;overflow:hidden}#root{display:flex;height:100%}</style>
<div id="root"></div>
<script src="page.js"></script>`;

export function createGalleryRoutes() {
  const app = new Hono();
  app.get('/gallery', c => c.redirect('/gallery/'));
  app.get('/gallery/', c => c.html(page));
  // Bundle the page for each request, so that it always shows the current code. The bundler is loaded only here,
  // because the rest of the sandbox doesn't need it.
  app.get('/gallery/page.js', async c => {
    const { makeGallery } = await import('../gallery/makeGallery.mjs');
    return c.body(await makeGallery(), 200, { 'Content-Type': 'text/javascript', 'Cache-Control': 'no-store' });
  });
  return app;
}
