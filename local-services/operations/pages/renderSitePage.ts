/*
 * Turns one text into a complete HTML page and decides in which language a reader gets it. A
 * caller asks `readerLanguageOf` first, picks the text in that language, and passes both to
 * `renderSitePage`. Nothing is kept between requests.
 */
import type { Context } from 'hono'
import { html } from 'hono/html'
import { findLanguage, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import type { SitePage } from './sitePages.ts'

interface LinkedPage extends SitePage {
  links?: { text: string; address: string }[]
}

/** A link may name the page's language as `?lang=`; else the browser's counts, in both editions. */
export function readerLanguageOf({ req }: Context): Language {
  // The query has to come first, or the language links below the text would lose to the header
  // that browsers send.
  return (
    findLanguage(req.query('lang')) ??
    findLanguage(req.header('Accept-Language')) ??
    byEdition<Language>({ cn: 'zh-CN', global: 'en' })
  )
}

/** `languages` are offered below the text. */
export function renderSitePage({ title, paragraphs, links = [] }: LinkedPage, language: Language, languages?: Texts) {
  // `?lang=` is a relative address, so a link keeps the path and replaces the whole query.
  const otherLanguages = Object.entries(languages ?? {}).map(([tag, name]) =>
    tag === language ? html`<b>${name}</b>` : html`<a lang="${tag}" href="?lang=${tag}">${name}</a>`,
  )
  // The `html` tag escapes plain strings and inserts the results of nested `html` as they are, so
  // texts can't bring markup of their own.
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
        ${links.map(({ text, address }) => html`<p><a href="${address}">${text}</a></p>`)}
      </main>
      <nav>${otherLanguages}</nav>
    </html>`
}
