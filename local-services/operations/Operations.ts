import { chmodSync, mkdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { every } from '#local-services/http/turns.ts'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import type { CodePurpose } from '#packages/core/wire/accounts.ts'
import type { SignInMethods } from '#packages/core/wire/identities.ts'
import { Identities } from './accounts/identities/Identities.ts'
import { PUBLISHED_KEYS, type IdentityKeys } from './accounts/identities/socialRoutes.ts'
import { TestWechat } from './accounts/identities/TestWechat.ts'
import { Secrets } from './accounts/Secrets.ts'
import { Sessions } from './accounts/Sessions.ts'
import { Users } from './accounts/Users.ts'
import { Agent, type AgentOptions } from './agent/Agent.ts'
import { Alerts, type AlertsOptions } from './alerts/Alerts.ts'
import { Canvases } from './canvases/Canvases.ts'
import { Community, COMMUNITY_OWNER } from './community/Community.ts'
import { CommunitySkills } from './community/skills/CommunitySkills.ts'
import { Drills } from './drills/Drills.ts'
import { EventLog } from './events/EventLog.ts'
import { NewsWire } from './events/NewsWire.ts'
import { ScreenshotReader } from './review/screenshots/ScreenshotReader.ts'
import { Database } from './storage/Database.ts'
import { Documents } from './storage/Documents.ts'
import { SigningKey } from './storage/SigningKey.ts'
import { Images } from './uploads/Images.ts'
import { StoredTexts } from './workspace/StoredTexts.ts'

/** Brings a verification code to the owner of a phone number or an e-mail address. */
export type Deliver = (message: { target: string; purpose: CodePurpose; code: string }) => void

interface OperationsOptions extends AlertsOptions, AgentOptions {
  deliver: Deliver
  signInMethods: SignInMethods
  identityKeys?: IdentityKeys
  /** The time in milliseconds. Expiries go by it, not by the markets' clock. */
  now: () => number
}

const log = createLogger('Operations')

/** Everything that the operations service stores, each part with its one owner. Every family of routes receives it. */
export class Operations extends Owner {
  readonly dataFolder: string
  readonly deliver: Deliver
  readonly now: () => number
  readonly market: SimulatedMarket
  /** The markets' present time in milliseconds. */
  readonly marketTime: () => number
  /** Returns the instruments that exist at the markets' present time. */
  readonly catalogue: () => Catalogue
  readonly database: Database
  readonly texts: StoredTexts
  readonly users: Users
  readonly signInMethods: SignInMethods
  readonly identityKeys: IdentityKeys
  readonly identities: Identities
  /** Undefined where nobody can sign in with WeChat. */
  readonly wechat: TestWechat | undefined
  readonly sessions: Sessions
  readonly secrets: Secrets
  readonly images: Images
  readonly events: EventLog
  readonly news: NewsWire
  readonly alerts: Alerts
  readonly agent: Agent
  readonly canvases: Canvases
  readonly community: Community
  readonly skills: CommunitySkills
  readonly drills: Drills
  readonly screenshots: ScreenshotReader

  constructor(options: OperationsOptions) {
    super()
    const { dataFolder, deliver, now, market, clock, signInMethods, identityKeys = PUBLISHED_KEYS } = options
    mkdirSync(dataFolder, { recursive: true, mode: 0o700 })
    withdrawOthersRights(dataFolder)
    const key = new SigningKey(join(dataFolder, 'signing.key'))
    this.dataFolder = dataFolder
    this.deliver = deliver
    this.now = now
    this.market = market
    this.marketTime = () => clock.now()
    this.catalogue = () => market.catalogueAt(clock.now())
    this.database = this.own(new Database(join(dataFolder, 'operations.db')))
    this.texts = this.own(new StoredTexts())
    this.users = new Users(this.database, now)
    this.sessions = new Sessions(this.database, key, now)
    this.secrets = new Secrets(this.database, key, now)
    this.signInMethods = signInMethods
    this.identityKeys = identityKeys
    this.identities = new Identities(this.database)
    this.wechat = signInMethods.wechat ? new TestWechat(this.documentsOf, this.secrets, now) : undefined
    this.images = new Images(join(dataFolder, 'images'), key, this.database, now)
    this.events = new EventLog(this.database, now)
    this.news = this.own(new NewsWire(market, clock))
    this.alerts = this.own(new Alerts(this, options))
    this.agent = this.own(new Agent(this, options))
    this.canvases = this.own(new Canvases(this))
    this.community = this.own(new Community(this.documentsOf(COMMUNITY_OWNER), this.database, now))
    this.skills = new CommunitySkills(this.documentsOf(COMMUNITY_OWNER), this.database)
    this.drills = this.own(new Drills(this, { clock, key }))
    this.screenshots = this.own(new ScreenshotReader(now))
    this.deleteExpired()
    this.own(every(HOUR_MS, () => this.deleteExpired()))
  }

  /**
   * Returns an owner's documents, for work outside a signed-in call and for documents that belong to no single user.
   */
  readonly documentsOf = (owner: string): Documents => new Documents(this.database, owner, this.now)

  private deleteExpired(): void {
    try {
      this.database.transaction(() => {
        for (const store of [this.secrets, this.sessions, this.events]) store.deleteExpired()
      })
    } catch (error) {
      log.error('Expired records could not be deleted', error)
    }
  }
}

/** What the services keep in their folder, which may hold other people's files too. A restored copy may be open to all. */
const OWN_ENTRIES = [
  'operations.db',
  'operations.db-wal',
  'operations.db-shm',
  'signing.key',
  'sealing.key',
  'images',
  'desktop',
]

function withdrawOthersRights(folder: string): void {
  // Windows keeps rights in another way, which a mode doesn't change.
  if (process.platform === 'win32') return
  for (const path of OWN_ENTRIES.map((name) => join(folder, name))) {
    const { mode = 0 } = statSync(path, { throwIfNoEntry: false }) ?? {}
    if (mode & 0o077) chmodSync(path, mode & 0o700)
  }
}
