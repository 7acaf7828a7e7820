/*
 * Keeps the link between an outside identity and an account as rows of provider, subject and user
 * id. Both writing methods look for conflicts first and throw a Failure before anything changes.
 */
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Database } from '#local-services/operations/storage/Database.ts'

export type IdentityProvider = 'wechat' | 'google' | 'apple'

/** Which account each identity from elsewhere belongs to. An account has at most one identity of a provider. */
export class Identities {
  constructor(private readonly database: Database) {}

  ownerOf(provider: IdentityProvider, subject: string): string | undefined {
    const sql = 'SELECT userId FROM identities WHERE provider = ? AND subject = ?'
    return this.database.get<{ userId: string }>(sql, provider, subject)?.userId
  }

  isBound(provider: IdentityProvider, userId: string): boolean {
    return Boolean(this.database.get('SELECT 1 FROM identities WHERE provider = ? AND userId = ?', provider, userId))
  }

  /** A repeat changes nothing. */
  bind(provider: IdentityProvider, subject: string, userId: string): void {
    const owner = this.ownerOf(provider, subject)
    // This has to come before the next check, because isBound is also true for the account's own
    // identity and a repeat would then throw.
    if (owner === userId) return
    // Either the identity belongs to another account, or this account already has a different one
    // of the provider.
    if (owner || this.isBound(provider, userId)) throw new Failure('WECHAT_ALREADY_BOUND')
    this.database.run('INSERT INTO identities VALUES (?, ?, ?)', provider, subject, userId)
  }

  /** Gives an account's identity to another account. */
  move(provider: IdentityProvider, fromUserId: string, toUserId: string): void {
    if (this.isBound(provider, toUserId)) throw new Failure('WECHAT_ALREADY_BOUND')
    const sql = 'UPDATE identities SET userId = ? WHERE provider = ? AND userId = ?'
    // No changed row means that the giving account has no identity of this provider.
    if (this.database.run(sql, toUserId, provider, fromUserId) === 0) throw new Failure('SIGN_IN_OUT_OF_DATE')
  }
}
