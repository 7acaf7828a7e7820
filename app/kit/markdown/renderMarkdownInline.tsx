/*
 * Renders the inline markup of one line. A first scan collects the matches in order and without
 * overlap; a second walk adds the plain text between them and turns each match into an element, or
 * back into text where a callback or the link check declines it. Both steps work on positions in
 * the same string. The list of pieces is changed as it grows, since a citation takes the last
 * character of the run before it, so that run must be appended first.
 */
import type { ReactElement, ReactNode } from 'react'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { sanitizeAnswerLink } from './sanitizeAnswerLink.ts'
import { searchForward } from './searchForward.ts'

export interface InlineOptions {
  /** Renders the citation "[7]". Without an answer, its text stays. */
  cite?: (number: number) => ReactNode
  /** Renders a reference to evidence, "[ref-…]". Without an answer, its text stays. */
  citeEvidence?: (referenceId: string) => ReactNode
  /** Whether a link may be followed. One that may not shows the host that it would lead to. */
  links?: (address: string) => boolean
}

type InlinePiece = string | ReactElement

/**
 * `start` and `end` enclose the markers as well, so the slice between them is the source text to
 * fall back on.
 */
type InlineMatch = { start: number; end: number } & (
  | { kind: 'bold' | 'code'; text: string }
  | { kind: 'link'; label: string; address: string }
  | { kind: 'number'; number: number }
  | { kind: 'evidence'; referenceId: string }
)

const OPENER = /\*\*|[`[]/
/**
 * Sticky, so it matches only at the `lastIndex` set before each use. "[123]" has too many digits
 * and stays text, and "[7](…)" is left to the link check.
 */
const CITATION = /\[(\d{1,2})\](?!\()/y
const EVIDENCE = /\[(ref-[\w-]{1,120})\](?![[(])/y
const WEB_ADDRESS = /^https?:\/\/./
/** Punctuation that stays on the line of the citation before it. */
const CLOSING_PUNCTUATION = /^[。，、；：！？）」』”’.,;:!?)]/

/** The pieces of one line: runs of text, and elements for bold text, code, links and citations, which never nest. */
export function renderMarkdownInline(text: string, keyPrefix: string, options: InlineOptions): InlinePiece[] {
  const pieces: InlinePiece[] = []
  // How far the text has been dealt with. After a citation it may lie one punctuation mark beyond
  // the match; none of those marks can open a match, so the next one never starts before it.
  let textStart = 0
  for (const [ordinal, match] of findInlineMatches(text).entries()) {
    appendText(pieces, text.slice(textStart, match.start))
    textStart = match.end
    // The ordinal alone keeps keys apart within a line: bold text followed by code gives "b0" and
    // "c1". The prefix separates results that share a parent.
    const key = `${keyPrefix}${match.kind[0]}${ordinal}`
    const source = text.slice(match.start, match.end)
    switch (match.kind) {
      case 'bold':
        pieces.push(<strong key={key}>{match.text}</strong>)
        break
      case 'code':
        pieces.push(<code key={key}>{match.text}</code>)
        break
      case 'link':
        append(pieces, renderLink(match, key, options.links) ?? source)
        break
      case 'number':
      case 'evidence': {
        const citation =
          match.kind === 'number' ? options.cite?.(match.number) : options.citeEvidence?.(match.referenceId)
        if (citation === undefined || citation === null) appendText(pieces, source)
        else {
          // For "word[7]." the span holds "d", the citation and the full stop, and "wor" stays
          // behind as text. Only one mark is taken; a second one begins the next run.
          const following = CLOSING_PUNCTUATION.exec(text[match.end] ?? '')?.[0] ?? ''
          textStart += following.length
          // Arguments are evaluated before `push` runs, so the previous run is shortened before
          // the span joins the list.
          pieces.push(
            <span key={key} className="ks-markdown__joined">
              {takeLastCharacter(pieces)}
              {citation}
              {following}
            </span>,
          )
        }
      }
    }
  }
  appendText(pieces, text.slice(textStart))
  return pieces
}

function append(pieces: InlinePiece[], piece: InlinePiece): void {
  if (typeof piece === 'string') appendText(pieces, piece)
  else pieces.push(piece)
}

/** Neighbouring runs join, so that a citation finds the character before it. */
function appendText(pieces: InlinePiece[], run: string): void {
  // An empty run never becomes a piece of its own, so a string found at the end always has a
  // character to give.
  const last = pieces.at(-1)
  if (typeof last === 'string') pieces[pieces.length - 1] = last + run
  else if (run) pieces.push(run)
}

/** A line never breaks between a word and its citation, so the word's last character moves into the citation's span. */
function takeLastCharacter(pieces: InlinePiece[]): string {
  const last = pieces.at(-1)
  if (typeof last !== 'string') return ''
  // Two code units are enough for any code point, so an emoji stored as a surrogate pair moves
  // whole instead of being cut in half.
  const character = /.$/su.exec(last.slice(-2))?.[0] ?? ''
  const rest = last.slice(0, last.length - character.length)
  if (rest) pieces[pieces.length - 1] = rest
  else pieces.pop()
  return character
}

function renderLink(
  { label, address }: { label: string; address: string },
  key: string,
  mayFollow: InlineOptions['links'],
): InlinePiece | undefined {
  const href = sanitizeAnswerLink(address)
  if (!href) return undefined
  const { host } = new URL(href)
  // Without a `links` callback no link can be followed, and each valid one becomes text with its
  // host. The callback gets the normalised address, the same one that `href` would hold.
  if (!mayFollow?.(href)) return `${label} (${host})`
  return (
    <Tooltip key={key} content={host}>
      <a href={href} target="_blank" rel="noreferrer noopener">
        {label}
      </a>
    </Tooltip>
  )
}

function findInlineMatches(text: string): InlineMatch[] {
  const matches: InlineMatch[] = []
  const nextOpener = searchForward(text, OPENER)
  const nextBracket = searchForward(text, /\]/)
  const nextAddressEnd = searchForward(text, /[\s)]/)

  const matchAt = (start: number): InlineMatch | undefined => {
    if (text[start] === '*') {
      // The first asterisk after the opening has to begin the closing pair, so bold text can't
      // contain one: "**a*b**" gives no match at its start. Empty "****" is refused too.
      const close = text.indexOf('*', start + 2)
      if (close <= start + 2 || text[close + 1] !== '*') return undefined
      return { kind: 'bold', start, end: close + 2, text: text.slice(start + 2, close) }
    }
    if (text[start] === '`') {
      const close = text.indexOf('`', start + 1)
      // Covers both a missing end, where `close` is -1, and an empty pair of backticks.
      return close <= start + 1
        ? undefined
        : { kind: 'code', start, end: close + 1, text: text.slice(start + 1, close) }
    }
    CITATION.lastIndex = start
    const number = CITATION.exec(text)?.[1]
    if (number) return { kind: 'number', start, end: CITATION.lastIndex, number: Number(number) }
    EVIDENCE.lastIndex = start
    const referenceId = EVIDENCE.exec(text)?.[1]
    if (referenceId) return { kind: 'evidence', start, end: EVIDENCE.lastIndex, referenceId }

    const labelEnd = nextBracket(start)
    // Without a closing bracket `labelEnd` is the text's length, the character after it is
    // undefined, and the check fails as it should.
    if (labelEnd === start + 1 || text[labelEnd + 1] !== '(') return undefined
    // The address ends at the first space or parenthesis, whichever comes first; only a closing
    // parenthesis completes the link.
    const end = nextAddressEnd(labelEnd + 2)
    const address = text.slice(labelEnd + 2, end)
    if (text[end] !== ')' || !WEB_ADDRESS.test(address)) return undefined
    return { kind: 'link', start, end: end + 1, label: text.slice(start + 1, labelEnd), address }
  }

  // Positions only grow, which `searchForward` relies on. After a failure the scan moves on by one
  // character, so "[[7]" still yields the citation that starts at its second bracket.
  for (let at = nextOpener(0); at < text.length;) {
    const match = matchAt(at)
    if (match) matches.push(match)
    at = nextOpener(match?.end ?? at + 1)
  }
  return matches
}
