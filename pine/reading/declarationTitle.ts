// Reads and rewrites the title that a script declares. This works on the text, so also on one that doesn't parse.

/** A quote in the title is of the other kind, or follows a backslash. */
const QUOTED_TITLE = String.raw`(?<quote>["'])(?<title>(?:\\.|(?!\k<quote>)[^\\\r\n])+)\k<quote>`
const DECLARATION = String.raw`^[ \t]*(?:strategy|indicator|study|library)\s*\(\s*`
/** The arguments before a named one. A bracket or a comma within a text ends none of them. */
const EARLIER_ARGUMENTS = String.raw`(?:[^"'()]|"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|\([^()]*\))*?`

const IN_COMMENT = titleAfter(String.raw`//\s*@(?:indicator|strategy)\s*\(\s*`)
const BY_POSITION = titleAfter(DECLARATION)
const BY_NAME = titleAfter(String.raw`${DECLARATION}${EARLIER_ARGUMENTS}\btitle\s*=\s*`)

export function readScriptDeclarationTitle(code: string): string | null {
  const titles = [IN_COMMENT, BY_POSITION, BY_NAME].map((form) => form.exec(code)?.groups?.['title'])
  return titles.map((title) => title?.replace(/\\(.)/g, '$1').trim()).find(Boolean) ?? null
}

/** A script without a declaration runs as an indicator. */
export function detectScriptKind(code: string): 'strategy' | 'indicator' {
  return new RegExp(DECLARATION, 'm').exec(code)?.[0].includes('strategy') ? 'strategy' : 'indicator'
}

export function replaceScriptDeclarationTitle(code: string, title: string): string {
  const form = [IN_COMMENT, BY_NAME, BY_POSITION].find((candidate) => candidate.test(code))
  if (!form || !title) return code
  // A function as the replacement, because a text would take "$&" in the title for a pattern.
  return code.replace(form, (_, lead: string, quote: string) => {
    return `${lead}${quote}${title.replaceAll('\\', '\\\\').replaceAll(quote, `\\${quote}`)}${quote}`
  })
}

function titleAfter(lead: string): RegExp {
  return new RegExp(`(${lead})${QUOTED_TITLE}`, 'm')
}
