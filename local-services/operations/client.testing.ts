// A bare client of the operations service, for tests and journeys that need an account but not the page's own client.
import { randomBytes } from 'node:crypto'
import { LEGAL_CONSENT_VERSIONS, type SessionReply, type SliderChallenge } from '#packages/core/wire/accounts.ts'
import {
  OPERATIONS_HEADERS,
  OPERATIONS_ROUTES as ROUTES,
  type ClientType,
  type OperationsFailure,
} from '#packages/core/wire/operationsRoutes.ts'

export interface Asking {
  /** POST when there is a body, else GET. */
  method?: string
  /** A text or a form is sent as it is, anything else as JSON. */
  body?: unknown
  token?: string
  /** As "name=value". */
  cookie?: string
  /** "desktop" unless given, which gets a refresh token in place of a cookie. */
  clientType?: ClientType
  headers?: Record<string, string>
  signal?: AbortSignal
}

export interface TestSession {
  id: string
  token: string
  /** Null for the client type "web", which has the cookie. */
  refreshToken: string | null
  /** As "name=value"; empty unless the client type is "web". */
  cookie: string
  user: SessionReply['user']
}

export interface TestAccount extends TestSession {
  username: string
  email: string
  password: string
}

export class TestClient {
  constructor(
    readonly origin: string,
    /** Returns the code that the service delivered last to a target. */
    private readonly readCode: (target: string) => string | Promise<string>,
  ) {}

  ask(path: string, { body, method = body ? 'POST' : 'GET', ...asking }: Asking = {}): Promise<Response> {
    const { token, cookie, clientType = 'desktop', headers, signal } = asking
    return fetch(this.origin + path, {
      method,
      signal,
      headers: {
        [OPERATIONS_HEADERS.clientType]: clientType,
        ...(token !== undefined && { Authorization: `Bearer ${token}` }),
        ...(cookie && { Cookie: cookie }),
        ...headers,
      },
      body: typeof body === 'string' || body instanceof FormData ? body : JSON.stringify(body),
    })
  }

  /** Returns the `data` of the reply, and throws when the request fails. */
  async call<Data>(path: string, asking?: Asking): Promise<Data> {
    return dataOf<Data>(await this.ask(path, asking))
  }

  /** Returns "ok", or the status and code of the failure, such as "401 TOKEN_EXPIRED". */
  async outcome(path: string, asking?: Asking): Promise<string> {
    const response = await this.ask(path, asking)
    const reply = (await response.json()) as OperationsFailure | { success: true }
    return reply.success ? 'ok' : `${response.status} ${reply.error.code}`
  }

  async requestCode(target: string, purpose: string): Promise<string> {
    await this.call(ROUTES.sendCode, { body: { target, purpose } })
    return this.readCode(target)
  }

  /** A complete registration form with a fresh name, address, code and captcha. */
  async fillRegistration(contact?: { phone: string } | { email: string }, username = newUsername()) {
    const password = `pw1-${randomBytes(6).toString('hex')}`
    const given = contact ?? { email: `${username}@kestrune.example` }
    const code = await this.requestCode('phone' in given ? given.phone : given.email, 'register')
    const { captchaId } = await this.call<SliderChallenge>(ROUTES.captcha)
    const legalConsents = LEGAL_CONSENT_VERSIONS
    return { ...given, username, password, confirmPassword: password, code, captchaId, legalConsents }
  }

  /** Registers a fresh account, the way a person would, and returns it signed in. */
  async register(clientType?: ClientType, username?: string): Promise<TestAccount> {
    const form = await this.fillRegistration(undefined, username)
    const session = await sessionOf(await this.ask(ROUTES.registerByEmail, { body: form, clientType }))
    return { ...session, username: form.username, password: form.password, email: session.user.email! }
  }

  /** Opens another session of an account. */
  async signIn(account: Pick<TestAccount, 'username' | 'password'>, clientType?: ClientType): Promise<TestSession> {
    const body = { account: account.username, password: account.password }
    return sessionOf(await this.ask(ROUTES.login, { body, clientType }))
  }
}

/** It stands on the page, where a journey that looks for a short label such as "1D" must not find it. */
export function newUsername(): string {
  return `u${Array.from(randomBytes(16), (byte) => 'jqvxz'[byte % 5]).join('')}`
}

async function dataOf<Data>(response: Response): Promise<Data> {
  if (!response.ok) throw new Error(`${new URL(response.url).pathname}: ${await response.text()}`)
  return ((await response.json()) as { data: Data }).data
}

async function sessionOf(response: Response): Promise<TestSession> {
  const { token, refreshToken, user } = await dataOf<SessionReply>(response)
  return { id: user.id, token, refreshToken, cookie: response.headers.get('Set-Cookie')?.split(';')[0] ?? '', user }
}
