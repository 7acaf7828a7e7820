import type { Page, Response } from 'playwright'
import type { DrillReview } from '#packages/core/wire/drills.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/** What somebody could read, by the place where it stands. */
type Readings = Record<string, string>

/**
 * Keeps what a page shows, stores, asks for and is told while a question is open. Once a review has named the
 * instrument, it can be asked whether anything had given that away before.
 */
export class QuestionWatch {
  private readonly readings: Readings[] = []
  private readonly answers: Promise<string>[] = []
  private readonly requests: string[] = []
  private review: Promise<{ data: DrillReview }> | undefined
  private hasStopped = false

  private constructor(
    private readonly page: Page,
    /** The watchlist may hold the instrument that the question is about, and that tells nothing. */
    private readonly before: string,
  ) {
    page.on('request', (request) => {
      if (!this.hasStopped) this.requests.push(`${request.url()} ${request.postData() ?? ''}`)
    })
    page.on('response', (response) => this.hear(response))
  }

  static async begin(page: Page): Promise<QuestionWatch> {
    return new QuestionWatch(page, Object.values(await readPage(page)).join('\n'))
  }

  /** Reads the page as it is now. To be called whenever something new shows. */
  async look(): Promise<void> {
    this.readings.push(await readPage(this.page))
  }

  /** From now on, the instrument may be named. */
  async stop(): Promise<void> {
    await this.look()
    this.hasStopped = true
  }

  /** Returns the places that told too early what the last review was about, which the page calls `shownName`. */
  async placesThatTold(shownName: string): Promise<string[]> {
    const { symbol } = (await this.review!).data
    const isTold = (text: string) => text.includes(shownName) || namesInstrument(text, symbol)
    if (isTold(this.before)) return []
    const heard: Readings = { requests: this.requests.join('\n'), answers: await this.readAnswers() }
    const places = [...this.readings, heard].flatMap((reading) =>
      Object.keys(reading).filter((place) => isTold(reading[place]!)),
    )
    return [...new Set(places)]
  }

  /** What the drill service has said while the watch went on. */
  async readAnswers(): Promise<string> {
    return (await Promise.all(this.answers)).join('\n')
  }

  private hear(response: Response): void {
    const path = new URL(response.url()).pathname
    if (!path.includes(OPERATIONS_ROUTES.drills)) return
    if (!this.hasStopped) this.answers.push(response.text().catch(() => ''))
    if (!/\/sessions\/(?!active)[^/]+$/.test(path) || !response.ok()) return
    this.review = response.json()
    // One that nobody asks about may still be on its way when the page closes.
    this.review.catch(() => {})
  }
}

/** Whether a text has the name or the code of an instrument. A code's digits alone may also be a price or a volume. */
export function namesInstrument(text: string, { name, code, market }: DrillReview['symbol']): boolean {
  const digits = code.split('.')[0]!
  const qualified = new RegExp(`${market}\\W?${digits}|${digits}\\W?${market}|["'/=]${digits}(?!\\d)`)
  return text.includes(name) || qualified.test(text)
}

/** Everything that somebody could read in the page without asking a service. Of its databases, these are the keys. */
export async function readPage(page: Page): Promise<Readings> {
  const read = await page.evaluate(async () => {
    const databases = await indexedDB.databases()
    return {
      page: document.documentElement.outerHTML,
      address: `${document.title} ${location.href}`,
      storage: [localStorage, sessionStorage].map((store) => JSON.stringify(Object.entries(store))).join('\n'),
      databases: JSON.stringify(await Promise.all(databases.map(({ name }) => readKeys(name!)))),
    }

    function readKeys(name: string): Promise<unknown[]> {
      return new Promise((resolve, reject) => {
        const opening = indexedDB.open(name)
        opening.onerror = () => reject(opening.error!)
        opening.onsuccess = () => {
          const database = opening.result
          const stores = [...database.objectStoreNames]
          if (stores.length === 0) return resolve([])
          const reading = database.transaction(stores)
          const keys = stores.map((store) => reading.objectStore(store).getAllKeys())
          reading.oncomplete = () => {
            database.close()
            resolve(keys.map(({ result }) => result))
          }
        }
      })
    }
  })
  return { ...read, accessibility: await page.locator('body').ariaSnapshot() }
}
