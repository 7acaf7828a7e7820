// What a page calls before anybody has signed in.
import { randomUUID } from 'node:crypto'
import { readList, readRecord, readText, type Body } from '#local-services/http/readRequest.ts'
import { Turns } from '#local-services/http/turns.ts'
import {
  OPERATIONS_ROUTES as ROUTES,
  type CommunityGroupQr,
  type LatestVersion,
  type RemoteConfiguration,
} from '#packages/core/wire/operationsRoutes.ts'
import type { Api, Call } from './api/Api.ts'
import { pageLanguageOf } from './api/failures.ts'
import { listHelpVideos } from './helpVideos.ts'
import type { Operations } from './Operations.ts'
import { SERVICE_OWNER } from './storage/Documents.ts'

/** Written in by the build. */
declare const KESTRUNE_VERSION: string

const MAX_REPORT_BYTES = 5 * 2 ** 20
const KEPT_ERROR_RECORDS = 500
/** Storing a full report at once would hold up everybody. */
const ERROR_RECORDS_AT_ONCE = 50
const MAX_CRASH_REPORT_BYTES = 64 * 2 ** 10
const KEPT_CRASH_REPORTS = 100
/** Anybody may report, so a longer record is kept as the start of its JSON text. */
const MAX_RECORD_LENGTH = 32_000

export function addBootRoutes(api: Api, operations: Operations): void {
  api.open('GET', ROUTES.config, (): RemoteConfiguration => ({ sign_in: operations.signInMethods }))
  api.open('GET', ROUTES.groupQr, (): CommunityGroupQr => ({ imageUrl: '' }))
  // A `buildId` would differ from the page's, which has none, and the page would reload itself for ever.
  api.open('GET', ROUTES.appVersion, (): LatestVersion => ({ version: KESTRUNE_VERSION }))
  api.open('GET', ROUTES.helpVideos, ({ context }) => listHelpVideos(pageLanguageOf(context)))
  // Nobody reads usage figures on one machine, so they are dropped.
  api.open('POST', ROUTES.analytics, () => {})
  api.open('POST', ROUTES.errorReport, (call) => keepReport(operations, call), { maxBodyBytes: MAX_REPORT_BYTES })
  api.open('POST', ROUTES.crashReport, ({ body }) => keepCrash(operations, body), {
    maxBodyBytes: MAX_CRASH_REPORT_BYTES,
  })
}

async function keepReport({ database, documentsOf }: Operations, { body, context }: Call): Promise<void> {
  const [environment, release, platform] = ['environment', 'release', 'platform'].map((field) =>
    readText(field, body[field] ?? ''),
  )
  const turns = Turns.of(context)
  const records = await turns.map(readList('records', body['records'], KEPT_ERROR_RECORDS), readErrorRecord)
  const docs = documentsOf(SERVICE_OWNER)
  for (let start = 0; start < records.length; start += ERROR_RECORDS_AT_ONCE) {
    if (turns.isOver) await turns.next()
    database.transaction(() => {
      for (const record of records.slice(start, start + ERROR_RECORDS_AT_ONCE)) {
        docs.put('errorReport', randomUUID(), { environment, release, platform, record })
      }
      docs.keepNewest('errorReport', KEPT_ERROR_RECORDS)
    })
  }
}

function keepCrash({ database, documentsOf }: Operations, record: Body): void {
  const docs = documentsOf(SERVICE_OWNER)
  database.transaction(() => {
    docs.put('crashReport', randomUUID(), record)
    docs.keepNewest('crashReport', KEPT_CRASH_REPORTS)
  })
}

function readErrorRecord(item: unknown): unknown {
  const text = JSON.stringify(readRecord('Each item of records', item))
  return text.length > MAX_RECORD_LENGTH ? text.slice(0, MAX_RECORD_LENGTH) : item
}
