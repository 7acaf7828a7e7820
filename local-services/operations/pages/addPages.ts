import { serveStatic } from '@hono/node-server/serve-static'
import type { Hono } from 'hono'
import type { Texts } from '#local-services/operations/api/languages.ts'
import { readerLanguageOf, renderSitePage } from './renderSitePage.ts'
import type { SitePage } from './sitePages.ts'

const LANGUAGE_NAMES: Texts = { 'zh-CN': '简体中文', 'zh-TW': '繁體中文', en: 'English', ja: '日本語', ko: '한국어' }

interface PageOptions {
  pageFolder: string
  sitePages: Record<string, Texts<SitePage>>
  /** The value of the header "Content-Security-Policy". */
  contentPolicy: string
  /** Adds pages that answer by their query. */
  addMore: () => void
}

/** Serves the built page and the few texts that stand in for the web site. Add it after every route under /api/. */
export function addPages(app: Hono, { pageFolder, sitePages, contentPolicy, addMore }: PageOptions): void {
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
    context.header('Content-Security-Policy', contentPolicy)
  })
  addMore()
  for (const [path, texts] of Object.entries(sitePages)) {
    const bare = path.replace(/\/$/, '')
    app.on('GET', [bare, `${bare}/`], (context) => {
      const language = readerLanguageOf(context)
      return context.html(renderSitePage(texts[language], language, LANGUAGE_NAMES))
    })
  }
  app.get('*', serveStatic({ root: pageFolder }))
  // A script that is gone must fail as such; HTML in its place would only give a confusing syntax error.
  app.get('/assets/*', (context) => context.notFound())
  app.get('*', serveStatic({ root: pageFolder, path: 'index.html' }))
}
