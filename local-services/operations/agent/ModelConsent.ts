import { Failure } from '#local-services/operations/api/failures.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import type { AgentCapabilities } from '#packages/core/agent/AgentCapabilities.ts'
import { LEGAL_PATHS } from '#packages/core/wire/operationsRoutes.ts'

/** Of `MODEL_ELSEWHERE` in `sitePages.ts`. A higher one asks everybody again. */
const TEXT_VERSION = 1
const KIND = 'AI_DATA_PROCESSING'
const STORED = 'consent'
const OWN_MACHINE = /^(?:localhost|127(?:\.\d+){3}|\[::1\])$/

type Consent = NonNullable<AgentCapabilities['consent']>

/**
 * Whether users agree that their questions leave this machine, as they do for a language model that runs on another one.
 * Each agreement names that machine, so it doesn't hold for the next.
 */
export class ModelConsent {
  /** The other machine. Undefined while nothing leaves this one. */
  readonly machine: string | undefined
  private readonly documents: Consent['documents']

  constructor(modelUrl: URL | undefined) {
    this.machine = modelUrl && !OWN_MACHINE.test(modelUrl.hostname) ? modelUrl.hostname : undefined
    this.documents = this.machine
      ? [{ kind: KIND, version: `${TEXT_VERSION}-${this.machine}`, url: LEGAL_PATHS.aiProcessing }]
      : []
  }

  /** `docs` are the user's own. */
  describe(docs: Documents): Consent {
    return { required: this.isMissing(docs), documents: this.documents }
  }

  isMissing(docs: Documents): boolean {
    return this.documents.some(({ kind, version }) => docs.get<string>(STORED, kind)?.body !== version)
  }

  /** Refuses a document that isn't the present one, because the user has read another text. */
  accept(docs: Documents, { kind, version }: Record<string, unknown>): void {
    const document = this.documents.find((one) => one.kind === kind && one.version === version)
    if (!document)
      throw new Failure('INVALID_REQUEST', { details: { field: 'version', reason: 'is not the present one' } })
    // A repeat keeps the time of the first.
    if (docs.get<string>(STORED, document.kind)?.body !== document.version)
      docs.put(STORED, document.kind, document.version)
  }
}
