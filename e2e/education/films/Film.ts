import { mkdirSync, writeFileSync } from 'node:fs'
import type { Locator, Page } from 'playwright'
import { encodeFilm, FILM_SIZE, type FilmScene, type Spot } from './encodeFilm.ts'

/** A film is mostly seen smaller than it is, so the page in it is enlarged. */
const SCALE = 1.25
/** The page is as high as the picture without its line of text. */
const VIEWPORT = { width: FILM_SIZE.width / SCALE, height: (FILM_SIZE.height - FILM_SIZE.captionHeight) / SCALE }

/** Of the page that a film shows. The encoder brings a script of its own. */
export const FILM_PAGE = { viewport: VIEWPORT, deviceScaleFactor: SCALE, bypassCSP: true, language: 'zh-CN' }

const SETTLE_MS = 500
const LETTERS_A_SCENE = 2

interface Timing {
  /** How long the result stays in view. */
  holdMs?: number
  /** What the press leads to. The picture is taken once it is there. */
  until?: Locator
}

/**
 * A film of the product at work. A journey takes the steps; each leaves a picture of the page, and the encoder moves the
 * pointer from one picture's place to the next. So a film runs as calmly as its script says, however slow the machine.
 */
export class Film {
  private readonly scenes: FilmScene[] = []
  private caption = ''
  private pointer: Spot = { x: VIEWPORT.width / 2, y: VIEWPORT.height / 2 }

  constructor(private readonly page: Page) {}

  /** Shows a line of text from here on, and leaves the time to read it. */
  async say(caption: string, holdMs = 2300): Promise<void> {
    this.caption = caption
    await this.show(holdMs)
  }

  async show(holdMs = 1500): Promise<void> {
    await this.page.waitForTimeout(SETTLE_MS)
    await this.add({ holdMs })
  }

  async press(target: Locator, { holdMs = 1200, until }: Timing = {}): Promise<void> {
    const box = (await target.boundingBox())!
    await this.pressAt({ x: box.x + box.width / 2, y: box.y + box.height / 2 }, { holdMs, until })
  }

  async pressAt(spot: Spot, { holdMs = 1200, until }: Timing = {}): Promise<void> {
    await this.moveTo(spot)
    await this.add({ holdMs: 250, presses: true })
    await this.page.mouse.click(spot.x, spot.y)
    await until?.waitFor()
    await this.show(holdMs)
  }

  /** The pointer arrives, and what shows under it with it. */
  async moveTo(spot: Spot, holdMs = 250): Promise<void> {
    const from = this.pointer
    await this.page.mouse.move(spot.x, spot.y)
    await this.page.waitForTimeout(SETTLE_MS)
    this.pointer = spot
    await this.add({ holdMs, from })
  }

  async type(text: string, { holdMs = 1200, until }: Timing = {}): Promise<void> {
    for (let start = 0; start < text.length; start += LETTERS_A_SCENE) {
      await this.page.keyboard.type(text.slice(start, start + LETTERS_A_SCENE))
      await this.add({ holdMs: 180 })
    }
    await until?.waitFor()
    await this.show(holdMs)
  }

  /** Writes the film and its last picture, which is the poster, and tells what the table of films says of it. */
  async save(path: string): Promise<void> {
    const encoder = await this.page.context().newPage()
    // The encoder needs a secure origin, and any small file of the product has one.
    await encoder.goto(new URL('/themeBoot.js', this.page.url()).href)
    await encoder.addScriptTag({ path: 'node_modules/mediabunny/dist/bundles/mediabunny.min.cjs' })
    const { film, poster, seconds } = await encoder.evaluate(encodeFilm, {
      scenes: this.scenes,
      size: FILM_SIZE,
      scale: SCALE,
    })
    await encoder.close()
    mkdirSync(path.slice(0, path.lastIndexOf('/')), { recursive: true })
    const bytes = Buffer.from(film, 'base64')
    writeFileSync(`${path}.mp4`, bytes)
    writeFileSync(`${path}-poster.jpg`, Buffer.from(poster, 'base64'))
    console.info(`${path}: { fileSize: ${bytes.length}, durationSec: ${Math.round(seconds)} }`)
  }

  private async add(scene: Omit<FilmScene, 'picture' | 'caption' | 'pointer'>): Promise<void> {
    const picture = (await this.page.screenshot()).toString('base64')
    this.scenes.push({ picture, caption: this.caption, pointer: this.pointer, ...scene })
  }
}
