import { randomUUID } from 'node:crypto'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Database } from '#local-services/operations/storage/Database.ts'
import { normalizeAccount } from '#packages/core/accounts/accountFields.ts'
import type { ServiceUser } from '#packages/core/wire/accounts.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

export interface User {
  id: string
  username: string
  name: string | null
  email: string | null
  phone: string | null
  /** Null for an account that has only ever signed in with codes. */
  passwordHash: string | null
  /** The name of an image file. */
  avatar: string | null
  createdAt: number
  /** 1 when a WeChat identity belongs to the account, else 0. */
  wechatBound: number
}

/** A phone number or an e-mail address, in the spelling of `normalizeAccount`. */
export interface Contact {
  kind: 'phone' | 'email'
  address: string
}

export interface NewUser {
  username: string
  /** Absent for an account that an identity from elsewhere opens, and that has no address yet. */
  contact?: Contact
  passwordHash: string | null
}

const SELECT = `SELECT *, EXISTS (SELECT 1 FROM identities WHERE provider = 'wechat' AND userId = users.id) AS wechatBound
  FROM users`

/** The accounts. Names, addresses and numbers are unique without regard to case, and each of them finds its account. */
export class Users {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  get isEmpty(): boolean {
    return !this.database.get('SELECT 1 FROM users')
  }

  /** The id must be one that the service gave out. */
  get(id: string): User {
    const user = this.database.get<User>(`${SELECT} WHERE id = ?`, id)
    if (!user) throw new Error(`There is no user ${id}.`)
    return user
  }

  /** Takes a user name, a phone number or an e-mail address. No text can be more than one of these. */
  find(account: string): User | undefined {
    const key = normalizeAccount(account)
    return this.database.get<User>(`${SELECT} WHERE usernameKey = ? OR email = ? OR phone = ?`, key, key, key)
  }

  create({ username, contact, passwordHash }: NewUser): User {
    if (contact && this.find(contact.address)) {
      throw new Failure(contact.kind === 'phone' ? 'PHONE_ALREADY_REGISTERED' : 'EMAIL_ALREADY_REGISTERED')
    }
    if (this.find(username)) throw new Failure('USERNAME_TAKEN')
    const id = randomUUID()
    const sql = `INSERT INTO users (id, username, usernameKey, ${contact?.kind ?? 'email'}, passwordHash, createdAt)
      VALUES (?, ?, ?, ?, ?, ?)`
    const address = contact?.address ?? null
    this.database.run(sql, id, username, normalizeAccount(username), address, passwordHash, this.now())
    return this.get(id)
  }

  set(id: string, field: 'name' | 'phone' | 'passwordHash' | 'avatar', value: string): User {
    this.database.run(`UPDATE users SET ${field} = ? WHERE id = ?`, value, id)
    return this.get(id)
  }
}

/** An absent field becomes undefined, which JSON leaves out. A null would make other tabs distrust the stored session. */
export function toServiceUser(user: User): ServiceUser {
  return {
    id: user.id,
    username: user.username,
    name: user.name ?? undefined,
    email: user.email ?? undefined,
    phone: user.phone ?? undefined,
    avatar: user.avatar ? `${OPERATIONS_ROUTES.uploadedFiles}/${user.avatar}` : undefined,
    createdAt: new Date(user.createdAt).toISOString(),
    role: 'user',
    isDistributor: false,
    distributorStatus: 'disabled',
    withdrawEnabled: false,
    wechatBound: user.wechatBound === 1,
  }
}
