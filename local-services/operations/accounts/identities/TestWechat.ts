import { randomUUID } from 'node:crypto'
import type { Secrets } from '#local-services/operations/accounts/Secrets.ts'
import { SERVICE_OWNER, type Documents } from '#local-services/operations/storage/Documents.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'

export interface WechatIdentity {
  subject: string
  name: string
}

/** What the service needs of WeChat. */
export interface WechatProvider {
  /** The address to which a browser is sent. From there it comes back with a code and the state. */
  addressFor(round: { origin: string; state: string; isOfficial: boolean }): string
  /** Returns for whom a code stands, once, and undefined for any other code. */
  identityOf(code: string): WechatIdentity | undefined
}

export interface TestMessage {
  subject: string
  text: string
  atMs: number
}

export const TEST_SIGN_IN_PATH = '/test-sign-in/'

const CODE_LIFETIME_MS = 5 * MINUTE_MS
const IDENTITY = 'testIdentity'
const MESSAGE = 'testMessage'
/** Not of the kind "account", so that it moves with the alerts that rely on it when a placeholder is claimed. */
const FOLLOWS = ['wechatFollow', 'official'] as const
const KEPT_MESSAGES = 200

/**
 * Stands in for WeChat, which can't be reached from here. Anybody at this machine can be any of its identities, so it
 * exists only where a setting asks for it.
 */
export class TestWechat implements WechatProvider {
  private readonly docs: Documents

  constructor(
    private readonly documentsOf: (owner: string) => Documents,
    private readonly secrets: Secrets,
    private readonly now: () => number,
  ) {
    this.docs = documentsOf(SERVICE_OWNER)
  }

  addressFor({ origin, state, isOfficial }: { origin: string; state: string; isOfficial: boolean }): string {
    return `${origin}${TEST_SIGN_IN_PATH}?${new URLSearchParams({ state, flow: isOfficial ? 'official' : 'website' })}`
  }

  identityOf(code: string): WechatIdentity | undefined {
    const subject = this.secrets.takeToken('wechatCode', code)?.owner
    return this.identities().find((identity) => identity.subject === subject)
  }

  identities(): WechatIdentity[] {
    return this.docs.list<WechatIdentity>(IDENTITY).map(({ body }) => body)
  }

  /** Returns an identity of the list, or a new one for any other text. */
  choose(subject: string | undefined): WechatIdentity {
    const known = this.identities()
    const chosen = known.find((identity) => identity.subject === subject)
    if (chosen) return chosen
    const number = known.length + 1
    const identity = { subject: `test-${number}`, name: `Test ${number}` }
    this.docs.put(IDENTITY, identity.subject, identity)
    return identity
  }

  issueCode({ subject }: WechatIdentity): string {
    return this.secrets.issueToken('wechatCode', CODE_LIFETIME_MS, subject)
  }

  /** Lets an identity follow the official account for a user, whose messages then reach it. */
  follow(userId: string, { subject }: WechatIdentity): void {
    this.documentsOf(userId).put(...FOLLOWS, { subject })
  }

  isFollowedBy(userId: string): boolean {
    return this.documentsOf(userId).get(...FOLLOWS) !== undefined
  }

  /** Returns whether anybody has received the message. */
  send(userId: string, text: string): boolean {
    const subject = this.documentsOf(userId).get<{ subject: string }>(...FOLLOWS)?.body.subject
    if (!subject) return false
    this.docs.put<TestMessage>(MESSAGE, randomUUID(), { subject, text, atMs: this.now() })
    this.docs.keepNewest(MESSAGE, KEPT_MESSAGES)
    return true
  }

  /** Newest first. */
  messagesOf({ subject }: WechatIdentity): TestMessage[] {
    const messages = this.docs.list<TestMessage>(MESSAGE).map(({ body }) => body)
    return messages.filter((message) => message.subject === subject).toReversed()
  }
}
