import type { Context } from 'hono'
import { getCookie, setCookie } from 'hono/cookie'
import { randomToken, type SigningKey } from '#local-services/operations/storage/SigningKey.ts'
import { OPERATIONS_API_ROOT } from '#packages/core/wire/operationsRoutes.ts'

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
 * A mark is "<nonce>.<signature>". It opens nothing, and outlasts the session.
 */
export class KnownBrowsers {
  constructor(private readonly key: SigningKey) {}

  remember(context: Context, userId: string): void {
    if (this.find(context, userId)) return
    const nonce = randomToken()
    const marks = [`${nonce}.${this.sign(userId, nonce)}`, ...marksOf(context)].slice(0, MAX_MARKS)
    setCookie(context, COOKIE_NAME, marks.join(BETWEEN_MARKS), {
      path: OPERATIONS_API_ROOT,
      httpOnly: true,
      sameSite: 'Strict',
      maxAge: COOKIE_MAX_AGE_SECONDS,
    })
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
  return getCookie(context, COOKIE_NAME)?.split(BETWEEN_MARKS).slice(0, MAX_MARKS) ?? []
}
