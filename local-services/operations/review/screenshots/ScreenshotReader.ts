import { WorkThread } from '#local-services/http/WorkThread.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { foreignOn, listedOn, type Listed } from './findInstrument.ts'
import type { ShownPositions } from './findPositions.ts'
import { isRecognitionInstalled } from './languageData.ts'
import type { ScreenshotReply, ScreenshotRequest } from './readScreenshot.ts'

const RETRY_AFTER_MS = 5 * MINUTE_MS
/** A page of positions takes a second or two. While others wait for a place, a noisy picture has no longer than this. */
const SHARED_DEADLINE_MS = 10_000

const log = createLogger('Screenshots')

/** Reads the positions on a broker's page in threads that live while there are pictures. None is kept. */
export class ScreenshotReader {
  private readonly thread = new WorkThread<ScreenshotRequest, ScreenshotReply>({
    name: 'screenshot.thread',
    beside: import.meta.url,
    deadlineMs: MINUTE_MS,
    sharedDeadlineMs: SHARED_DEADLINE_MS,
    idleMs: MINUTE_MS,
  })
  private readonly isInstalled = isRecognitionInstalled()
  private failedAtMs = -Infinity

  constructor(private readonly now: () => number) {}

  /** False for a while after the text recognition could not start, as on a full disk. */
  get canRead(): boolean {
    return this.isInstalled && this.now() - this.failedAtMs > RETRY_AFTER_MS
  }

  async read(account: string, picture: Buffer, catalogue: Catalogue): Promise<ShownPositions> {
    const [listed, foreign] = [listedOn(catalogue), foreignOn(catalogue)].map((instruments) =>
      instruments.map(({ displaySymbol, names }) => ({ displaySymbol, names })),
    ) as [Listed[], Listed[]]
    // The file may lie in a larger buffer, which other requests share.
    const file = new Uint8Array(picture).buffer
    if (!this.canRead) throw new Failure('REVIEW_WORKFLOW_UNAVAILABLE')
    const reply = await this.thread.run(account, { picture: file, listed, foreign }, [file])
    if ('unavailable' in reply) {
      log.error('The text recognition did not start', reply.unavailable)
      this.failedAtMs = this.now()
      throw new Failure('REVIEW_WORKFLOW_UNAVAILABLE')
    }
    if (!('positions' in reply) || !reply.positions) throw new Failure('REVIEW_WORKFLOW_BAD_INPUT')
    return reply.positions
  }

  dispose(): void {
    this.thread.dispose()
  }
}
