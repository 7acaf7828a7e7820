// Pictures are large: written into a request's JSON, four of them would hold the services' thread for half a second.
import type { Turns } from '#local-services/http/turns.ts'
import type { Picture } from '#local-services/operations/agent/tools/AgentTool.ts'

/** A whole number of base64's groups of three bytes. */
const PIECE_BYTES = 3 * 2 ** 18
/** Stands for a picture while the rest becomes JSON. Nobody else can write it. */
const PLACE = crypto.randomUUID()

export interface EncodedPicture {
  type: string
  base64: Blob
}

export async function encodePictures(pictures: readonly Picture[], turns: Turns): Promise<EncodedPicture[]> {
  const encoded: EncodedPicture[] = []
  for (const { type, content } of pictures) {
    const pieces: Blob[] = []
    for (let start = 0; start < content.length; start += PIECE_BYTES) {
      pieces.push(new Blob([content.toString('base64', start, start + PIECE_BYTES)]))
      if (turns.isOver) await turns.next()
    }
    encoded.push({ type, base64: new Blob(pieces) })
  }
  return encoded
}

/** A part of a question, in the protocol's form. */
export function pictureToProtocol({ type }: EncodedPicture): object {
  return { type: 'image_url', image_url: { url: `data:${type};base64,${PLACE}` } }
}

/** The body of a request, with its pictures in the order in which its JSON names them. */
export function writeWithPictures(json: string, pictures: readonly EncodedPicture[]): Buffer<ArrayBuffer> | Blob {
  // From a text, `fetch` takes a hundred times as long to make the same bytes.
  if (pictures.length === 0) return Buffer.from(json)
  return new Blob(json.split(PLACE).flatMap((part, index) => [part, pictures[index]?.base64 ?? '']))
}
