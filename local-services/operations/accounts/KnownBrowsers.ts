import type { Context } from 'hono'
import { getCookie, setCookie } from 'hono/cookie'
import { randomToken, type SigningKey } from '#local-services/operations/storage/SigningKey.ts'
import type { SessionMode } from '#packages/core/wire/accounts.ts'
import { OPERATIONS_API_ROOT, OPERATIONS_HEADERS } from '#packages/core/wire/operationsRoutes.ts'

const COOKIE_NAME = 'kestrune_known'
/** 400 days, the longest that browsers allow. */
const COOKIE_MAX_AGE_SECONDS = 400 * 86_400
/** Of so many accounts, the last ones that signed in. */
const MAX_MARKS = 8
const BETWEEN_MARKS = '~'

/**
 * Tells a browser that has signed in to an account from a stranger's. Its attempts count by themselves, so that nobody
 * who guesses passwords, or has codes sent, can keep the owner out.
 *
 * A mark is "<nonce>.<signature>". It opens nothing, and outlasts the session. A browser has its marks in a cookie. The
 * desktop and the phone send no cookies: they get theirs with the session, and show them in a header.
 */
export class KnownBrowsers {
  constructor(private readonly key: SigningKey) {}

  /** Returns the marks that the client has to keep itself, if they have changed. */
  remember(context: Context, userId: string, mode: SessionMode): string | undefined {
    if (this.find(context, userId)) return undefined
    const nonce = randomToken()
    const marks = [`${nonce}.${this.sign(userId, nonce)}`, ...marksOf(context)].slice(0, MAX_MARKS).join(BETWEEN_MARKS)
    if (mode === 'bearer') return marks
    setCookie(context, COOKIE_NAME, marks, {
      path: OPERATIONS_API_ROOT,
      httpOnly: true,
      sameSite: 'Strict',
      maxAge: COOKIE_MAX_AGE_SECONDS,
    })
    return undefined
  }

  /** Under which name attempts at a subject count: its own for strangers, and one for each browser that the user knows. */
  countedAs(subject: string, { context, userId }: { context: Context; userId: string | undefined }): string {
    const browser = userId === undefined ? undefined : this.find(context, userId)
    return browser === undefined ? subject : `${subject} ${browser}`
  }

  private find(context: Context, userId: string): string | undefined {
    for (const mark of marksOf(context)) {
      const [nonce = '', signature = ''] = mark.split('.')
      if (this.key.verify('knownBrowser', `${userId}\n${nonce}`, signature)) return nonce
    }
    return undefined
  }

  private sign(userId: string, nonce: string): string {
    return this.key.sign('knownBrowser', `${userId}\n${nonce}`)
  }
}

function marksOf(context: Context): string[] {
  const marks = context.req.header(OPERATIONS_HEADERS.browserMarks) ?? getCookie(context, COOKIE_NAME)
  return marks?.split(BETWEEN_MARKS).slice(0, MAX_MARKS) ?? []
}
