import { createCipheriv, createDecipheriv, randomBytes, type KeyObject } from 'node:crypto'
import { InvalidField } from '#local-services/http/Refusal.ts'
import type { Database } from '#local-services/operations/storage/Database.ts'
import { randomToken, readKeyFile } from '#local-services/operations/storage/SigningKey.ts'

const CIPHER = 'aes-256-gcm'
const NONCE_BYTES = 12
const MAX_SECRETS_OF_ACCOUNT = 2000

/** Webhook secrets, which must be read back to sign with. Everywhere else a random handle stands for one. */
export class SealedSecrets {
  private readonly key: KeyObject

  constructor(
    private readonly database: Database,
    keyFile: string,
  ) {
    this.key = readKeyFile(keyFile, 'every webhook secret must then be entered again')
  }

  /** Stores a secret sealed, and returns the handle that stands for it. */
  seal(owner: string, secret: string): string {
    const sql = 'SELECT count(*) AS count FROM sealedSecrets WHERE owner = ?'
    if (this.database.get<{ count: number }>(sql, owner)!.count >= MAX_SECRETS_OF_ACCOUNT) {
      throw new InvalidField('secret', 'is one more than an account may have')
    }
    const handle = randomToken()
    this.database.run('INSERT INTO sealedSecrets VALUES (?, ?, ?)', handle, owner, this.encrypt(owner, secret))
    return handle
  }

  has(owner: string, handle: string): boolean {
    return this.read(owner, handle) !== undefined
  }

  /** Throws when the key file is no longer the one that sealed it. */
  open(owner: string, handle: string): string {
    const [nonce, text, tag] = this.read(owner, handle)!
      .split('.')
      .map((part) => Buffer.from(part, 'base64url'))
    const decipher = createDecipheriv(CIPHER, this.key, nonce!).setAAD(Buffer.from(owner)).setAuthTag(tag!)
    return Buffer.concat([decipher.update(text!), decipher.final()]).toString()
  }

  /** Gives an account's secrets to another one. Their handles stay. */
  moveAll(fromOwner: string, toOwner: string): void {
    const sql = 'SELECT handle FROM sealedSecrets WHERE owner = ?'
    for (const { handle } of this.database.all<{ handle: string }>(sql, fromOwner)) {
      const sealed = this.encrypt(toOwner, this.open(fromOwner, handle))
      this.database.run('UPDATE sealedSecrets SET owner = ?, sealed = ? WHERE handle = ?', toOwner, sealed, handle)
    }
  }

  /** The owner's name is part of the seal, so that a row that is put under another owner can't be opened. */
  private encrypt(owner: string, secret: string): string {
    const nonce = randomBytes(NONCE_BYTES)
    const cipher = createCipheriv(CIPHER, this.key, nonce).setAAD(Buffer.from(owner))
    const parts = [nonce, Buffer.concat([cipher.update(secret), cipher.final()]), cipher.getAuthTag()]
    return parts.map((part) => part.toString('base64url')).join('.')
  }

  private read(owner: string, handle: string): string | undefined {
    const sql = 'SELECT sealed FROM sealedSecrets WHERE handle = ? AND owner = ?'
    return this.database.get<{ sealed: string }>(sql, handle, owner)?.sealed
  }
}
