import { randomUUID } from 'node:crypto'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Database } from '#local-services/operations/storage/Database.ts'
import { randomToken, type SigningKey } from '#local-services/operations/storage/SigningKey.ts'
import type { SessionEndCode } from '#packages/core/accounts/errorCodes.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { SessionMode } from '#packages/core/wire/accounts.ts'
import { KnownBrowsers } from './KnownBrowsers.ts'

export const ACCESS_TOKEN_LIFETIME_MS = 30 * MINUTE_MS
/** Counted from the last refresh. */
export const SESSION_LIFETIME_MS = 90 * DAY_MS

export interface Session {
  id: string
  userId: string
  mode: SessionMode
  /** Counts the rotations of the session's secret. An access token names the one that it was issued with. */
  generation: number
}

/** A session with its lasting secret, which is the cookie's value or the refresh token. */
export interface Grant {
  session: Session
  secret: string
}

interface Row extends Session {
  secretHash: string
  /** The secret before the last rotation, until the client shows that it has received the new one. */
  previousHash: string | null
  expiresAt: number
  endedBy: SessionEndCode | null
}

interface TokenPayload {
  /** The user's id. */
  sub: string
  /** The session's id. */
  sid: string
  /** The session's generation. */
  gen: number
  /** In seconds, as the standard wants it. */
  exp: number
}

const TOKEN_HEADER = toTokenPart({ alg: 'HS256', typ: 'JWT' })

type EndListener = (sessionId: string, cause: SessionEndCode) => void

/**
 * Who is signed in. A session has a lasting secret, stored hashed, for which its client gets short-lived signed access
 * tokens. Every check of a token also reads the session's row, so ending a session works at once. An ended session
 * keeps its row for a while, so that its client can be told why it ended.
 */
export class Sessions {
  readonly browsers: KnownBrowsers
  private readonly endListeners = new Set<EndListener>()

  constructor(
    private readonly database: Database,
    private readonly key: SigningKey,
    private readonly now: () => number,
  ) {
    this.browsers = new KnownBrowsers(key)
  }

  open(userId: string, mode: SessionMode): Grant {
    const id = randomUUID()
    const secret = mode === 'cookie' ? `${id}.${randomToken()}` : this.refreshTokenOf(id, 0)
    const sql = 'INSERT INTO sessions VALUES (?, ?, ?, ?, NULL, 0, ?, NULL)'
    this.database.run(sql, id, userId, mode, this.hash(secret), this.now() + SESSION_LIFETIME_MS)
    return { session: { id, userId, mode, generation: 0 }, secret }
  }

  /** A JSON Web Token. Programs that pass it on tell users apart by its "sub". */
  issueAccessToken({ id, userId, generation }: Session): string {
    const expiresAt = this.now() + ACCESS_TOKEN_LIFETIME_MS
    const payload = { sub: userId, sid: id, gen: generation, exp: expiresAt / 1000 } satisfies TokenPayload
    const claims = `${TOKEN_HEADER}.${toTokenPart(payload)}`
    return `${claims}.${this.key.sign('accessToken', claims)}`
  }

  /** Returns the live session of a valid token, and throws the reason for any other. */
  checkAccessToken(token: string): Session {
    const claims = this.readAccessToken(token)
    if (!claims) throw new Failure('UNAUTHORIZED')
    const row = this.requireLiveRow(claims.id)
    if (claims.expiresAt <= this.now()) throw new Failure('TOKEN_EXPIRED')
    if (row.previousHash && claims.generation === row.generation) {
      this.database.run('UPDATE sessions SET previousHash = NULL WHERE id = ?', row.id)
    }
    return row
  }

  /** The same check for the data service, which needs no reason: it returns undefined for a token that is refused. */
  findUserId(token: string): string | undefined {
    try {
      return this.checkAccessToken(token).userId
    } catch (error) {
      if (error instanceof Failure) return undefined
      throw error
    }
  }

  /** Returns the session for which a token was issued, even when the token is outdated or the session has ended. */
  findByAccessToken(token: string): Session | undefined {
    const claims = this.readAccessToken(token)
    return claims && this.findRow(claims.id)
  }

  /** Returns the session of a cookie or a refresh token, even when it has ended. */
  findBySecret(secret: string, mode: SessionMode): Session | undefined {
    const row = this.findRow(secret.split('.', 1)[0]!)
    const hash = this.hash(secret)
    return row?.mode === mode && (hash === row.secretHash || hash === row.previousHash) ? row : undefined
  }

  requireLive(id: string): void {
    this.requireLiveRow(id)
  }

  /** Returns why a session has ended, or undefined while it lives. */
  endCauseOf(id: string): SessionEndCode | undefined {
    return this.causeOf(this.findRow(id))
  }

  /**
   * Prolongs a session. A cookie stays as it is, so that tabs can refresh together. A refresh token is replaced by the
   * next one: a client that lost the reply, or asked twice at once, gets the same new token again.
   */
  refresh({ session, secret }: Grant): Grant {
    const row = this.requireLiveRow(session.id)
    this.database.run('UPDATE sessions SET expiresAt = ? WHERE id = ?', this.now() + SESSION_LIFETIME_MS, row.id)
    return row.mode === 'cookie' ? { session, secret } : this.rotate(row, this.hash(secret))
  }

  /** Gives a new refresh token to a client that showed only its access token. */
  reissueRefreshToken({ id }: Session): Grant {
    const row = this.requireLiveRow(id)
    return this.rotate(row, row.previousHash ?? row.secretHash)
  }

  /**
   * Ends the session of a refresh token that has been replaced and is shown again. Then two people have had it, and
   * whichever of them is the thief may hold its successor.
   */
  endIfReused(refreshToken: string): void {
    const [id = '', generation, signature = ''] = refreshToken.split('.')
    const isOurs = this.key.verify('refreshToken', `${id}.${generation}`, signature)
    const row = isOurs ? this.findRow(id) : undefined
    if (row && Number(generation) < row.generation) this.end(id, 'SESSION_REVOKED')
  }

  end(id: string, cause: SessionEndCode): void {
    if (this.database.run('UPDATE sessions SET endedBy = ? WHERE id = ? AND endedBy IS NULL', cause, id) === 0) return
    for (const listener of this.endListeners) this.database.afterCommit(() => listener(id, cause))
  }

  endAllOf(userId: string, cause: SessionEndCode, sparedId?: string): void {
    const live = this.database.all<Session>('SELECT id FROM sessions WHERE userId = ? AND endedBy IS NULL', userId)
    for (const { id } of live) if (id !== sparedId) this.end(id, cause)
  }

  /** Tells of sessions that somebody ends, not of those that expire. */
  onEnded(listener: EndListener): Release {
    this.endListeners.add(listener)
    return () => this.endListeners.delete(listener)
  }

  deleteExpired(): void {
    this.database.run('DELETE FROM sessions WHERE expiresAt < ?', this.now() - SESSION_LIFETIME_MS)
  }

  private rotate(row: Row, shownHash: string): Grant {
    const generation = row.generation + (shownHash === row.previousHash ? 0 : 1)
    const secret = this.refreshTokenOf(row.id, generation)
    const sql = 'UPDATE sessions SET secretHash = ?, previousHash = ?, generation = ? WHERE id = ?'
    this.database.run(sql, this.hash(secret), shownHash, generation, row.id)
    return { session: { ...row, generation }, secret }
  }

  /** Signed and not random, so that a token that was replaced long ago can still be told from a guess. */
  private refreshTokenOf(id: string, generation: number): string {
    const claims = `${id}.${generation}`
    return `${claims}.${this.key.sign('refreshToken', claims)}`
  }

  private readAccessToken(token: string): { id: string; generation: number; expiresAt: number } | undefined {
    const signatureStart = token.lastIndexOf('.') + 1
    const claims = token.slice(0, signatureStart - 1)
    if (!this.key.verify('accessToken', claims, token.slice(signatureStart))) return undefined
    const [header, payload = ''] = claims.split('.')
    // A token of an earlier version has the right signature and another form. Its client gets a new one.
    if (header !== TOKEN_HEADER) return undefined
    const { sid, gen, exp } = JSON.parse(Buffer.from(payload, 'base64url').toString()) as TokenPayload
    return { id: sid, generation: gen, expiresAt: Math.round(exp * 1000) }
  }

  private requireLiveRow(id: string): Row {
    const row = this.findRow(id)
    const cause = this.causeOf(row)
    if (cause) throw new Failure(cause)
    return row!
  }

  private causeOf(row: Row | undefined): SessionEndCode | undefined {
    return row?.endedBy ?? (row && row.expiresAt > this.now() ? undefined : 'SESSION_EXPIRED')
  }

  private findRow(id: string): Row | undefined {
    return this.database.get<Row>('SELECT * FROM sessions WHERE id = ?', id)
  }

  private hash(secret: string): string {
    return this.key.sign('sessionSecret', secret)
  }
}

function toTokenPart(value: object): string {
  return Buffer.from(JSON.stringify(value)).toString('base64url')
}
