// Every route of both services, taken from the services' own tables, so that a new route joins by itself. Each route
// finds the same data, with one furnished account and one intruder.
import { format } from 'node:util'
import { expect, onTestFinished, vi } from 'vitest'
import { DATA_ROUTES as DATA } from '#packages/core/wire/dataRoutes.ts'
import { OPERATIONS_HEADERS, OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { connectAccount, furnishAccount, PRIVATE, type FurnishedAccount } from './routes/furnishAccount.ts'
import { malform, pick, UNREADABLE_BODIES, withPart, type OpenPart } from './routes/malform.ts'
import { Target, type Reply, type Route, type Sending } from './routes/Target.ts'
import { trial } from './trial.ts'

const MALFORMED_REQUESTS = 200
const SHOWN_LENGTH = 400
const NOT_OFFERED = 501

/** The starts of the paths that are for everybody. Any other route must answer 401 without a token. */
const OPEN_PATHS = [
  [ROUTES.config, ROUTES.groupQr, ROUTES.appVersion, ROUTES.analytics, ROUTES.errorReport, ROUTES.crashReport],
  [ROUTES.uploadedFiles, ROUTES.dailyBriefs, ROUTES.helpVideos],
  [
    ROUTES.registerByPhone,
    ROUTES.registerByEmail,
    ROUTES.login,
    ROUTES.logout,
    ROUTES.wechat,
    ROUTES.wechatCallback,
    ROUTES.loginNonce,
    ROUTES.captcha,
  ],
  [ROUTES.wechatOfficial, ROUTES.sendCode, ROUTES.verifyCode, ROUTES.resetPassword, ROUTES.checkUsername, '/api/*'],
  [`${ROUTES.drills}/boards`, `${ROUTES.drills}/users`],
  [DATA.readiness, DATA.capabilities, DATA.instruments, DATA.bars, '/v5/k/static/'],
].flat()

/** Its other methods, and the routes below it, are for the session's own player. */
const OPEN_READ = `${ROUTES.drills}/sessions/:id`

/** A document that belongs to a user, and not to the service. */
const OWN_DOCUMENT = /^docs \{"owner":"([\da-f-]{36})"/

/** Anybody may report a crash, and it is kept as it was told. */
const CRASH_REPORT = /^docs \{"owner":"service","kind":"crashReport"/

const FOREIGN_HEADERS: Record<string, string>[] = [
  { Origin: 'https://elsewhere.example' },
  { Origin: 'http://127.0.0.1.elsewhere.example' },
  { Origin: 'http://127.0.0.1:1' },
  { Origin: 'null' },
  { Host: 'elsewhere.example' },
]

// Hashes of full strength would take most of the trial's time.
vi.mock(import('node:crypto'), async (importOriginal) => {
  const crypto = await importOriginal()
  const scrypt = ((password, salt, length, _options, done) =>
    crypto.scrypt(password, salt, length, { N: 2 }, done)) as typeof crypto.scrypt
  return { ...crypto, scrypt }
})

type Fault = 'foreign data' | 'status 500, or a logged error' | 'change that was not allowed' | 'missing refusal'

trial('Every route, asked by the wrong people and in the wrong way', async ({ random, scaled, figures }) => {
  const errors: string[] = []
  vi.spyOn(console, 'error').mockImplementation((...parts) => void errors.push(format(...parts)))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const faults: string[] = []
  const count = (name: string) => void (figures[name] = Number(figures[name] ?? 0) + 1)
  const target = await Target.open()
  onTestFinished(() => target.close())
  const people = await gatherPeople(target)
  await target.keep()

  for (const route of target.routes) {
    await target.restore()
    const report = (fault: Fault, detail: string) => {
      count(`FAULT: ${fault}`)
      faults.push(`${route.method} ${route.path}: ${fault}: ${detail}`)
    }
    count(`routes of the ${route.service} service`)
    const owner = await connectAccount(target, people.owner)
    const probe = new Probe(target, route, { ...people, owner }, { count, report })
    await probe.fromForeignOrigins()
    await probe.withoutToken()
    await probe.asIntruder()
    await probe.withMalformedRequests(scaled(MALFORMED_REQUESTS), random)
    for (const error of errors.splice(0)) report('status 500, or a logged error', error.slice(0, SHOWN_LENGTH))
  }
  figures['faults'] = faults.length
  expect(faults).toEqual([])
})

async function gatherPeople(target: Target) {
  const { services } = target
  const owner = await furnishAccount(target)
  const { token: endedToken } = await services.signIn(owner)
  await services.call(ROUTES.logout, { method: 'POST', token: endedToken })
  return { owner, endedToken, intruderToken: (await services.register()).token }
}

interface People {
  owner: FurnishedAccount
  /** Of a session of the owner that has ended. */
  endedToken: string
  intruderToken: string
}

interface Findings {
  count(figure: string): void
  report(fault: Fault, detail: string): void
}

/** The four ways in which one route is tried. */
class Probe {
  private readonly owner: FurnishedAccount
  private readonly samplesByRoute: ReadonlyMap<Route, Sending[]>
  private readonly samples: Sending[]
  private readonly openParts: OpenPart[]

  constructor(
    private readonly target: Target,
    private readonly route: Route,
    private readonly people: People,
    private readonly findings: Findings,
  ) {
    this.owner = people.owner
    this.samplesByRoute = sortSamples(target.routes, this.owner)
    this.samples = this.samplesByRoute.get(route)!
    this.openParts = openPartsOf(route)
  }

  /** With the owner's own token, which a foreign page must not be able to use. */
  async fromForeignOrigins(): Promise<void> {
    const before = await this.target.stored()
    for (const headers of FOREIGN_HEADERS) {
      const sending = { ...this.samples[0]!, token: this.owner.token, headers }
      const reply = await this.send('requests from a foreign origin or host', sending, { isOwner: false })
      const isRefused = reply.status === 403 && !reply.headers['access-control-allow-origin']
      if (!isRefused) this.report('missing refusal', sending, reply)
    }
    await this.requireSame(before, 'from a foreign origin')
  }

  async withoutToken(): Promise<void> {
    const { target, owner, route } = this
    const { endedToken } = this.people
    const forged = owner.token.slice(0, -8) + endedToken.slice(-8)
    const isPage = route.service === 'operations' && !route.path.startsWith('/api/')
    const isOpen = isPage || route.path === OPEN_READ || OPEN_PATHS.some((start) => route.path.startsWith(start))
    const ofOwner = isOpen ? (row: string) => this.isOwners(row) : undefined
    const before = await target.stored()
    for (const token of [undefined, '', 'guessed', forged, endedToken, owner.refreshToken!]) {
      for (const sample of this.samples) {
        const sending = { ...sample, token }
        const reply = await this.send('requests without a valid token', sending, { isOwner: false })
        if (!isOpen && reply.status !== 401) this.report('missing refusal', sending, reply)
      }
    }
    await this.requireSame(before, 'without a token', ofOwner)
  }

  /** The intruder puts each of the owner's ids into each open part of the path, and then reads all that it has got. */
  async asIntruder(): Promise<void> {
    const { target, owner } = this
    const token = this.people.intruderToken
    const claim = { userId: owner.id, owner: owner.id, authorId: owner.id }
    const claimed = this.samples.map(({ path, body, headers, ...sample }) => ({
      ...sample,
      path: `${path}${path.includes('?') ? '&' : '?'}${new URLSearchParams(claim)}`,
      body: body && !Buffer.isBuffer(body) ? { ...body, ...claim } : body,
      headers,
    }))
    const expecting = { ...this.samples[0]!, headers: { [OPERATIONS_HEADERS.expectedUserId]: owner.id } }
    const before = await target.stored()
    for (const sending of [...withEachId(this.samples, this.openParts, owner), ...claimed, expecting]) {
      await this.send("requests with another user's ids", { ...sending, token }, { isOwner: false })
    }
    if (this.route.method !== 'GET') await this.readEverything(token, { isOwner: false })
    await this.requireSame(before, 'by an intruder', (row) => this.isOwners(row))
  }

  /** As the owner, so that they reach the route itself. Some stay sound enough to be taken, and may then be stored. */
  async withMalformedRequests(total: number, random: () => number): Promise<void> {
    const { target, route, samples, owner } = this
    const sounds = [...samples, ...withEachId(samples, this.openParts, owner)]
    const bodies = route.method === 'GET' ? [] : UNREADABLE_BODIES
    let before = await target.stored()
    for (let index = 0; index < total; index++) {
      const sound = { ...pick(random() < 0.8 ? samples : sounds, random), token: owner.token }
      const body = bodies[index]
      const sending = body ? { ...sound, body } : malform(sound, this.openParts, random)
      const reply = await this.send('malformed requests', sending, { isOwner: true })
      if (reply.status < 400) this.findings.count('of them sound enough to be taken')
      const mayChange = !body && reply.status < 400
      before = await (mayChange ? target.stored() : this.requireSame(before, describe(sending, reply)))
    }
    if (route.method === 'GET') return
    await target.services.restart()
    await this.readEverything(owner.token, { isOwner: true })
  }

  /** What a write has stored must not break a later read, nor bring another user's data into one. */
  private async readEverything(token: string, reader: { isOwner: boolean }): Promise<void> {
    const reads = this.target.routes.filter(
      ({ method, path }) => path === ROUTES.dataExport || (method === 'GET' && path.startsWith('/api/')),
    )
    for (const route of reads) {
      const sending = { ...this.samplesByRoute.get(route)![0]!, token }
      await this.send('reads of what the writes have left', sending, { ...reader, service: route.service })
    }
  }

  private async send(
    figure: string,
    sending: Sending,
    { isOwner, service = this.route.service }: { isOwner: boolean; service?: Route['service'] },
  ): Promise<Reply> {
    this.findings.count(figure)
    const reply = await this.target.send(service, sending)
    if (reply.status >= 500 && reply.status !== NOT_OFFERED)
      this.report('status 500, or a logged error', sending, reply)
    const secrets = [PRIVATE, this.owner.email]
    if (!isOwner && secrets.some((secret) => reply.text.includes(secret))) this.report('foreign data', sending, reply)
    return reply
  }

  /** A row that merely names the owner, such as a follower's mark, is not the owner's. */
  private isOwners(row: string): boolean {
    const { id, ids } = this.owner
    // Whoever stores a document may give it any key, also this owner's id.
    const [, keeper] = OWN_DOCUMENT.exec(row) ?? []
    if (keeper) return keeper === id || row.includes(PRIVATE)
    if (CRASH_REPORT.test(row)) return false
    const belonging = new RegExp(`"(id|owner|userId|authorId)":"${id}"`)
    return belonging.test(row.replaceAll('\\', '')) || row.includes(PRIVATE) || row === ids.image
  }

  /** Returns what is stored now. */
  private async requireSame(before: string[], when: string, counts = (_row: string) => true): Promise<string[]> {
    const after = await this.target.stored()
    if (after === before) return after
    const [old, now] = [new Set(before), new Set(after)]
    const row = [...before, ...after].find((row) => old.has(row) !== now.has(row) && counts(row))
    if (row) this.findings.report('change that was not allowed', `${when}: ${row.slice(0, SHOWN_LENGTH)}`)
    return after
  }

  private report(fault: Fault, sending: Sending, reply: Reply): void {
    this.findings.report(fault, describe(sending, reply))
  }
}

function describe({ method, path, body }: Sending, { status, text }: Reply): string {
  const sent = Buffer.isBuffer(body) ? String(body) : (JSON.stringify(body) ?? '')
  return [method, path, sent, '->', String(status), text].map((part) => part.slice(0, SHOWN_LENGTH)).join(' ')
}

function openPartsOf({ path }: Route): OpenPart[] {
  return path.split('/').flatMap((part, index) => {
    const [isOpen, ending] = /^(?::\w+|\*)(.*)/.exec(part) ?? []
    return isOpen ? { index, ending: ending! } : []
  })
}

/** A sample belongs to the first route that matches it. A route without one is sent the fields of all samples. */
function sortSamples(routes: readonly Route[], { samples, ids }: FurnishedAccount): ReadonlyMap<Route, Sending[]> {
  const sorted = new Map(routes.map((route) => [route, [] as Sending[]]))
  for (const sample of samples) sorted.get(routes.find((route) => matches(route, sample))!)?.push(sample)
  const allFields = Object.assign({}, ...samples.map(({ body }) => (Buffer.isBuffer(body) ? undefined : body)))
  for (const [route, own] of sorted) {
    if (own.length > 0) continue
    const path = openPartsOf(route).reduce((path, part) => withPart(path, part, ids.closedScript), route.path)
    own.push({ method: route.method, path, body: route.method === 'GET' ? undefined : allFields })
  }
  return sorted
}

function matches(route: Route, { method, path }: Sending): boolean {
  const [wanted, given] = [route.path.split('/'), path.split('?')[0]!.split('/')]
  const isSamePart = (part: string, index: number) => {
    const open = openPartsOf(route).find((other) => other.index === index)
    return open ? given[index]!.endsWith(open.ending) : part === given[index]
  }
  return route.method === method && wanted.length === given.length && wanted.every(isSamePart)
}

/** Returns the requests with every combination of the account's ids in the open parts of their path. */
function withEachId(samples: Sending[], openParts: readonly OpenPart[], { ids }: FurnishedAccount): Sending[] {
  const withId = (sending: Sending, part: OpenPart, id: string) => {
    const [path, ...query] = sending.path.split('?')
    return { ...sending, path: [withPart(path!, part, id), ...query].join('?') }
  }
  return openParts.reduce(
    (sendings, part) => sendings.flatMap((sending) => Object.values(ids).map((id) => withId(sending, part, id))),
    samples,
  )
}
