// Tabs and devices of one account, each with a review of its own, against the real service.
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import type { TestServices } from '#local-services/services.testing.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import type { OperationsFailure } from '#packages/core/wire/operationsRoutes.ts'
import type { apiRequest, ApiRequestOptions } from '#services/http/apiRequest.ts'
import { NamespaceChangedError } from '#state/persistence/namespaces.ts'
import { PersistenceManager } from '#state/persistence/PersistenceManager.ts'
import { TestDevice } from '#state/persistence/storage.testing.ts'
import { createReviewWorkspace, type ReviewWorkspace } from './createReviewWorkspace.ts'

/**
 * Decides the fate of one request. `pass` performs it only when called, so a network can refuse,
 * delay or let through, and can act before or after the service does.
 */
type Network = (pass: () => Promise<unknown>, path: string, options: ApiRequestOptions) => Promise<unknown>

/**
 * Status 0 together with `isNetworkError` marks a request without any reply, as opposed to a
 * refusal by the service. Each call makes an error of its own.
 */
const noAnswer = () => new HttpError('No answer', { status: 0, isNetworkError: true })
export const offline: Network = () => Promise.reject(noAnswer())
/**
 * Lets the service do its work and then hides the success. A refusal still comes through as it is,
 * because only the fulfilled case is replaced.
 */
export const loseAnswer: Network = (pass) => pass().then(() => Promise.reject(noAnswer()))

/**
 * One queue per device takes the place of the browser's lock across tabs, so siblings never write
 * the shared record at the same time.
 */
const locks = new WeakMap<TestDevice, SerialQueue>()

export class ReviewTab {
  readonly persistence: PersistenceManager
  readonly review: ReviewWorkspace
  /**
   * Holds method and path without the query, for example "GET /workspace". Requests are noted
   * before the network decides, so failed ones count too.
   */
  readonly sent: string[] = []
  /** Stands between this tab and the service. */
  network: Network = (pass) => pass()

  private constructor(
    private readonly service: TestServices,
    private readonly account: TestAccount | null,
    readonly device: TestDevice,
  ) {
    device.recordUser(account?.id ?? null)
    this.persistence = new PersistenceManager(device.openTab())
    const request = ((path: string, options: ApiRequestOptions = {}) => {
      this.sent.push(`${options.method ?? 'GET'} ${path.split('?')[0]!.replace('/api/v1/review', '')}`)
      // `network` is looked up at each request, so a replacement takes effect from the next one
      // on.
      return this.network(() => this.ask(path, options), path, options)
    }) as typeof apiRequest
    if (!locks.has(device)) locks.set(device, new SerialQueue())
    this.review = createReviewWorkspace({
      persistence: this.persistence,
      request,
      isSignedIn: () => account !== null,
      lock: (work) => locks.get(device)!.run(work),
    })
  }

  static async open(service: TestServices, account: TestAccount | null, device = new TestDevice()): Promise<ReviewTab> {
    const tab = new ReviewTab(service, account, device)
    await tab.review.storage.read()
    return tab
  }

  /**
   * Gives the state of this moment. A value kept from it does not follow later changes.
   */
  get state() {
    return this.review.useStore.getState()
  }

  /** As closing the tab and opening it again does. What waits to be stored is not waited for. */
  reload(): Promise<ReviewTab> {
    this.leave()
    return ReviewTab.open(this.service, this.account, this.device)
  }

  openSibling(): Promise<ReviewTab> {
    return ReviewTab.open(this.service, this.account, this.device)
  }

  /** Ends the tab without a word, as a crash does. */
  leave(): void {
    // Requests from now on stay pending for ever, so the ended tab gets neither an answer nor an
    // error.
    this.network = () => new Promise(() => {})
    const context = this.persistence.captureNamespaceContext()
    // The storage takes this error for a change of user and drops it silently, so a late write of
    // the full record fails without a warning.
    this.persistence.persist = () => Promise.reject(new NamespaceChangedError(context, null))
  }

  /**
   * Only a failure to reach the service becomes a missing answer. A reply that reports an error
   * keeps its status, code and body, from which the review can tell a refusal.
   */
  private async ask(path: string, options: ApiRequestOptions): Promise<unknown> {
    const response = await this.service
      .ask(path, { method: options.method, body: options.body, token: this.account?.token })
      .catch(() => Promise.reject(noAnswer()))
    const reply = (await response.json()) as OperationsFailure | { success: true; data: unknown }
    if (reply.success) return reply.data
    const { message, code } = reply.error
    throw new HttpError(message, { status: response.status, code, body: reply })
  }
}
