import type { Context } from 'hono'
import { OPERATIONS_ERROR_STATUS, type OperationsErrorCode } from '#packages/core/accounts/errorCodes.ts'
import { byEdition, getEdition } from '#packages/core/markets/edition.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { OPERATIONS_HEADERS, type OperationsFailure } from '#packages/core/wire/operationsRoutes.ts'
import { fillText, findLanguage, type Language } from './languages.ts'
import { MESSAGES } from './messages.ts'

interface Particulars {
  /** Sent as they are. Texts and numbers also fill the `{placeholders}` of the message. */
  details?: Record<string, unknown>
  /** The faulty places of a request with many, each with a text for the user. */
  issues?: { path: string; code: string; message: string }[]
  /** Tells the cases of one code apart, in lower snake case. */
  reason?: string
  retryAfterMs?: number
}

/** Ends a request from however deep in its handler. The code decides the status and the message. */
export class Failure extends Error {
  constructor(
    readonly code: OperationsErrorCode,
    private readonly particulars: Particulars = {},
  ) {
    super(code)
  }

  get reason(): string | undefined {
    return this.particulars.reason
  }

  toResponse(context: Context): Response {
    const { retryAfterMs } = this.particulars
    const failure: OperationsFailure = { success: false, error: this.describe(languageOf(context)), retryAfterMs }
    if (retryAfterMs) context.header('Retry-After', String(Math.ceil(retryAfterMs / SECOND_MS)))
    return context.json(failure, OPERATIONS_ERROR_STATUS[this.code], { 'Cache-Control': 'no-store' })
  }

  describe(language: Language): OperationsFailure['error'] {
    const { code } = this
    const { details, reason, issues } = this.particulars
    return { code, message: fillText(MESSAGES[code][language], placeholdersOf(details)), details, reason, issues }
  }
}

function placeholdersOf(details: Record<string, unknown> = {}): Record<string, string | number> {
  const isFilling = (entry: [string, unknown]): entry is [string, string | number] =>
    typeof entry[1] === 'string' || typeof entry[1] === 'number'
  return Object.fromEntries(Object.entries(details).filter(isFilling))
}

/**
 * The language of the page that asks. Older pages of the cn edition don't name it: they were answered in simplified
 * Chinese, since the languages that their browsers add are not theirs.
 */
export function languageOf(context: Context): Language {
  return getEdition() === 'cn' ? (namedLanguageOf(context) ?? 'zh-CN') : pageLanguageOf(context)
}

/** For calls with which older pages, too, name their language in every edition: as `Accept-Language`. */
export function pageLanguageOf(context: Context): Language {
  return (
    namedLanguageOf(context) ??
    findLanguage(context.req.header('Accept-Language')) ??
    byEdition<Language>({ cn: 'zh-CN', global: 'en' })
  )
}

function namedLanguageOf({ req }: Context): Language | undefined {
  return findLanguage(req.header(OPERATIONS_HEADERS.pageLanguage))
}
