import { copyFile, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createWorker, OEM, PSM, type Block, type Line, type Worker } from 'tesseract.js'
import { decodeGreyPng, enlargementFor, reductionFor, scale, toFile, withoutGround } from './greyPicture.ts'
import { dataFileName, dataFileOf, LANGUAGES } from './languageData.ts'

/** A piece of text with its box in pixels of the screenshot. */
export interface Word {
  text: string
  left: number
  right: number
  top: number
  bottom: number
  /** From 0 to 100. */
  confidence: number
}

/** Recognizes the text of screenshots. Everything that it needs is installed, so it asks no server. */
export class TextReader {
  private constructor(private readonly worker: Worker) {}

  static async start(): Promise<TextReader> {
    // The library takes all languages from one folder, but each is installed in a folder of its own.
    const langPath = await mkdtemp(join(tmpdir(), 'kestrune-'))
    try {
      for (const language of LANGUAGES) {
        await copyFile(dataFileOf(language), join(langPath, dataFileName(language)))
      }
      const worker = await createWorker(LANGUAGES, OEM.LSTM_ONLY, { langPath, cacheMethod: 'none' })
      await worker.setParameters({ tessedit_pageseg_mode: PSM.SINGLE_BLOCK })
      return new TextReader(worker)
    } finally {
      await rm(langPath, { recursive: true, force: true })
    }
  }

  /** Line by line, from left to right. */
  async read(picture: Buffer): Promise<Word[][]> {
    const decoded = await this.worker.recognize(picture, {}, { text: false, imageGrey: true })
    const grey = decodeGreyPng(Buffer.from(decoded.data.imageGrey!.split(',')[1]!, 'base64'))
    const reduction = reductionFor(grey)
    const clear = withoutGround(scale(grey, reduction))
    const layout = await this.worker.recognize(toFile(clear), {}, { text: false, layoutBlocks: true })
    const heights = linesOf((layout.data as unknown as { layoutBlocks: Block[] | null }).layoutBlocks).map(
      ({ bbox }) => bbox.y1 - bbox.y0,
    )
    const usual = heights.toSorted((a, b) => a - b)[heights.length >> 1]
    if (!usual) return []
    const enlargement = enlargementFor(clear, usual)
    const { data } = await this.worker.recognize(toFile(scale(clear, enlargement)), {}, { text: false, blocks: true })
    const scaled = reduction * enlargement
    return linesOf(data.blocks).map(({ words }) =>
      words.map(({ text, confidence, bbox }) => ({
        text,
        confidence,
        left: bbox.x0 / scaled,
        right: bbox.x1 / scaled,
        top: bbox.y0 / scaled,
        bottom: bbox.y1 / scaled,
      })),
    )
  }
}

function linesOf(blocks: Block[] | null): Line[] {
  return (blocks ?? []).flatMap(({ paragraphs }) => paragraphs.flatMap(({ lines }) => lines))
}
