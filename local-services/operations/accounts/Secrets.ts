import { randomInt } from 'node:crypto'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Database } from '#local-services/operations/storage/Database.ts'
import { randomToken, type SigningKey } from '#local-services/operations/storage/SigningKey.ts'
import { VERIFICATION_CODE_LENGTH } from '#packages/core/accounts/accountFields.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { CodePurpose } from '#packages/core/wire/accounts.ts'

const CODE_LIFETIME_MS = 5 * MINUTE_MS
const MAX_CODE_TRIES = 5
const MAX_ATTEMPTS = 10

type TokenKind = 'handoff' | 'dataTicket' | 'captcha' | 'loginNonce' | 'wechatCode' | 'wechatScene' | 'wechatRelay'

/**
 * How long `MAX_ATTEMPTS` must last. Sending codes is counted too, because each code brings `MAX_CODE_TRIES` new tries:
 * half an hour makes a hundred of them an hour.
 */
const ATTEMPT_WINDOWS_MS = { passwordAttempts: 15 * MINUTE_MS, codesSent: 30 * MINUTE_MS }

type AttemptKind = keyof typeof ATTEMPT_WINDOWS_MS

type Kind = TokenKind | AttemptKind | CodePurpose

export interface CodeAnswer {
  target: string
  purpose: CodePurpose
  code: string
}

interface Row {
  hash: string | null
  owner: string | null
  expiresAt: number
  tries: number
}

/** What lives for minutes: single-use tokens, verification codes and counts of attempts. Only hashes are stored. */
export class Secrets {
  constructor(
    private readonly database: Database,
    private readonly key: SigningKey,
    private readonly now: () => number,
  ) {}

  issueToken(kind: TokenKind, lifetimeMs: number, owner: string | null = null): string {
    const token = randomToken()
    this.store(kind, token, { hash: null, owner, expiresAt: this.now() + lifetimeMs, tries: 0 })
    return token
  }

  /** Uses a token up. Returns undefined for one that is unknown, used or expired. */
  takeToken(kind: TokenKind, token: string): { owner: string | null } | undefined {
    const row = this.find(kind, token)
    if (row) this.delete(kind, token)
    return row
  }

  /** Returns a valid token's owner without using the token up. */
  findTokenOwner(kind: TokenKind, token: string): string | undefined {
    return this.find(kind, token)?.owner ?? undefined
  }

  revokeTokensOf(userId: string): void {
    this.database.run('DELETE FROM secrets WHERE owner = ?', userId)
  }

  /** Replaces an earlier code for the same target and purpose. */
  issueCode(target: string, purpose: CodePurpose): string {
    const code = String(randomInt(10 ** VERIFICATION_CODE_LENGTH)).padStart(VERIFICATION_CODE_LENGTH, '0')
    const hash = this.key.sign('secret', `${target} ${code}`)
    this.store(purpose, target, { hash, owner: null, expiresAt: this.now() + CODE_LIFETIME_MS, tries: 0 })
    return code
  }

  /** Refuses a wrong code and counts the try. Call it before the transaction, whose rollback would undo the count. */
  checkCode({ target, purpose, code }: CodeAnswer): void {
    const row = this.find(purpose, target)
    if (row?.hash && row.tries < MAX_CODE_TRIES) {
      if (this.key.verify('secret', `${target} ${code}`, row.hash)) return
      this.store(purpose, target, { ...row, tries: row.tries + 1 })
    }
    throw new Failure('VERIFICATION_CODE_INVALID')
  }

  /** Uses a checked code up, inside the transaction. It refuses when another request has used the code meanwhile. */
  useCode(answer: CodeAnswer): void {
    this.checkCode(answer)
    this.delete(answer.purpose, answer.target)
  }

  /** Counts an attempt before its outcome is known, so that attempts made side by side count too. */
  countAttempt(kind: AttemptKind, subject: string): void {
    const nowMs = this.now()
    const expiresAt = nowMs + ATTEMPT_WINDOWS_MS[kind]
    const row = this.find(kind, subject) ?? { hash: null, owner: null, expiresAt, tries: 0 }
    if (row.tries >= MAX_ATTEMPTS) {
      const retryAfterMs = row.expiresAt - nowMs
      const minutes = Math.ceil(retryAfterMs / MINUTE_MS)
      throw new Failure('TOO_MANY_ATTEMPTS', { retryAfterMs, details: { minutes } })
    }
    this.store(kind, subject, { ...row, tries: row.tries + 1 })
  }

  forgetAttempts(kind: AttemptKind, subject: string): void {
    this.delete(kind, subject)
  }

  deleteExpired(): void {
    this.database.run('DELETE FROM secrets WHERE expiresAt <= ?', this.now())
  }

  private find(kind: Kind, subject: string): Row | undefined {
    const sql = 'SELECT * FROM secrets WHERE kind = ? AND key = ? AND expiresAt > ?'
    return this.database.get<Row>(sql, kind, this.keyOf(subject), this.now())
  }

  private store(kind: Kind, subject: string, { hash, owner, expiresAt, tries }: Row): void {
    const sql = 'INSERT OR REPLACE INTO secrets VALUES (?, ?, ?, ?, ?, ?)'
    this.database.run(sql, kind, this.keyOf(subject), hash, owner, expiresAt, tries)
  }

  private delete(kind: Kind, subject: string): void {
    this.database.run('DELETE FROM secrets WHERE kind = ? AND key = ?', kind, this.keyOf(subject))
  }

  /** Subjects are hashed too: one is a token, and another may be a password typed into the wrong field. */
  private keyOf(subject: string): string {
    return this.key.sign('secret', subject)
  }
}
