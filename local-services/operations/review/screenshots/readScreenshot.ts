import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { Listed } from './findInstrument.ts'
import { findPositions, type ShownPositions } from './findPositions.ts'
import { TextReader } from './TextReader.ts'

export interface ScreenshotRequest {
  /** A PNG or JPEG file. */
  picture: ArrayBuffer
  /** What a position may be of. */
  listed: readonly Listed[]
  /** What is left out, and named. */
  foreign: readonly Listed[]
}

/** Null positions stand for a picture without any, and for a file that is no picture. */
export type ScreenshotReply = { positions: ShownPositions | null } | { unavailable: string }

let reader: Promise<TextReader> | undefined

export async function readScreenshot({ picture, listed, foreign }: ScreenshotRequest): Promise<ScreenshotReply> {
  let ready: TextReader
  try {
    ready = await (reader ??= TextReader.start())
  } catch (error) {
    reader = undefined
    return { unavailable: messageOf(error) }
  }
  const lines = await ready.read(Buffer.from(picture)).catch(() => [])
  return { positions: findPositions(lines, listed, foreign) }
}
