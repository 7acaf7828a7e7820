import { serveStatic } from '@hono/node-server/serve-static'
import type { Context, Hono } from 'hono'
import { html } from 'hono/html'
import { findLanguage, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { CONTENT_POLICY } from './contentPolicy.ts'
import type { SitePage } from './sitePages.ts'

const LANGUAGE_NAMES: Texts = { 'zh-CN': '简体中文', 'zh-TW': '繁體中文', en: 'English', ja: '日本語', ko: '한국어' }

/** Serves the built page and the few texts that stand in for the web site. Add it after every route under /api/. */
export function addPages(app: Hono, pageFolder: string, sitePages: Record<string, Texts<SitePage>>): void {
  app.get('*', async (context, next) => {
    const url = new URL(context.req.url)
    // Each name of this machine has its own cookies and storage, and would look like an empty workspace.
    if (url.hostname !== '127.0.0.1') {
      url.hostname = '127.0.0.1'
      return context.redirect(url.href)
    }
    await next()
    // Files under /assets/ carry their hash in their name; everything else may change with the next build.
    const isFinal = context.res.ok && context.req.path.startsWith('/assets/')
    context.header('Cache-Control', isFinal ? 'public, max-age=31536000, immutable' : 'no-cache')
    context.header('Content-Security-Policy', CONTENT_POLICY)
  })
  for (const [path, texts] of Object.entries(sitePages)) {
    const bare = path.replace(/\/$/, '')
    app.on('GET', [bare, `${bare}/`], (context) => {
      const language = readerLanguageOf(context)
      return context.html(renderSitePage(texts[language], language))
    })
  }
  app.get('*', serveStatic({ root: pageFolder }))
  // A script that is gone must fail as such; HTML in its place would only give a confusing syntax error.
  app.get('/assets/*', (context) => context.notFound())
  app.get('*', serveStatic({ root: pageFolder, path: 'index.html' }))
}

/** A link may name the page's language as `?lang=`; else the browser's counts, in both editions. */
function readerLanguageOf({ req }: Context): Language {
  return (
    findLanguage(req.query('lang')) ??
    findLanguage(req.header('Accept-Language')) ??
    byEdition<Language>({ cn: 'zh-CN', global: 'en' })
  )
}

function renderSitePage({ title, paragraphs }: SitePage, language: Language) {
  const links = Object.entries(LANGUAGE_NAMES).map(([tag, name]) =>
    tag === language ? html`<b>${name}</b>` : html`<a lang="${tag}" href="?lang=${tag}">${name}</a>`,
  )
  return html`<!doctype html>
    <html lang="${language}">
      <meta charset="utf-8" />
      <meta name="viewport" content="width=device-width, initial-scale=1" />
      <meta name="color-scheme" content="light dark" />
      <title>${title} · Kestrune</title>
      <style>
        body {
          max-width: 38rem;
          margin: 3rem auto;
          padding: 0 1.25rem;
          font:
            1rem/1.7 system-ui,
            sans-serif;
        }
        h1 {
          font-size: 1.5rem;
          font-weight: 600;
        }
        nav {
          display: flex;
          flex-wrap: wrap;
          gap: 0.25rem 1rem;
          margin-top: 2.5rem;
          font-size: 0.875rem;
        }
        a {
          color: inherit;
        }
      </style>
      <main>
        <h1>${title}</h1>
        ${paragraphs.map((paragraph) => html`<p>${paragraph}</p>`)}
      </main>
      <nav>${links}</nav>
    </html>`
}
