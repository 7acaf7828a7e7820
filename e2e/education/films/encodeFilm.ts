/*
 * Turns a list of screenshots into an MP4 and a JPEG poster, both as base64, inside a browser
 * page. Each scene is painted onto one canvas with its caption and a drawn pointer, and `add`
 * encodes that canvas as the next stretch of time. The order matters: the output starts before the
 * first frame and is finalized before its buffer is read, and the poster is whatever was painted
 * last.
 */
import type * as MediabunnyLibrary from 'mediabunny'

/**
 * Scenes give it in pixels of the page; `draw` receives it already multiplied by `scale`.
 */
export interface Spot {
  x: number
  y: number
}

/** A picture of the page, and what happens on it. */
export interface FilmScene {
  /** A PNG in base64. */
  picture: string
  caption: string
  pointer: Spot
  /** Where the pointer comes from. It moves over the picture before. */
  from?: Spot
  presses?: boolean
  holdMs: number
}

export const FILM_SIZE = { width: 1280, height: 720, captionHeight: 55 }

interface FilmScript {
  scenes: FilmScene[]
  size: typeof FILM_SIZE
  /** Pixels of the picture to one of the page. */
  scale: number
}

/**
 * Only types are imported above. The library's script must have set this global before
 * `encodeFilm` runs.
 */
declare const Mediabunny: typeof MediabunnyLibrary

/** Runs in the page, so everything that it uses stands inside it. */
export async function encodeFilm({ scenes, size: { width, height, captionHeight }, scale }: FilmScript) {
  const [FRAME_S, STILL_FRAME_S] = [1 / 30, 1]
  const BITS_A_SECOND = 800_000
  const { Output, Mp4OutputFormat, BufferTarget, CanvasSource, canEncodeVideo } = Mediabunny

  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const context = canvas.getContext('2d')!
  const codec = (await canEncodeVideo('avc', { width, height })) ? 'avc' : 'vp9'
  const source = new CanvasSource(canvas, { codec, bitrate: BITS_A_SECOND, keyFrameInterval: 10 })
  // The index stands first, so that a player needs only the start to show the film's length and first picture.
  const output = new Output({ format: new Mp4OutputFormat({ fastStart: 'in-memory' }), target: new BufferTarget() })
  output.addVideoTrack(source)
  await output.start()

  const decode = async (picture: string) => {
    const image = new Image()
    image.src = `data:image/png;base64,${picture}`
    await image.decode()
    return image
  }

  function draw(picture: HTMLImageElement, { caption }: FilmScene, { x, y }: Spot, ring: number): void {
    // The screenshot is not resized: 1024 by 532 page pixels at 1.25 are 1280 by 665, which leaves
    // 55 for the caption.
    context.drawImage(picture, 0, 0)
    context.fillStyle = '#000'
    context.fillRect(0, height - captionHeight, width, captionHeight)
    context.fillStyle = '#fff'
    context.font = '500 24px "IBM Plex Sans", system-ui, sans-serif'
    context.textAlign = 'center'
    context.textBaseline = 'middle'
    context.fillText(caption, width / 2, height - captionHeight / 2)
    if (ring > 0) {
      context.beginPath()
      // As `ring` goes from 0 to 1 the circle grows and fades: at 0.5 its radius is 16 and it is
      // half transparent.
      context.arc(x, y, 8 + 16 * ring, 0, 2 * Math.PI)
      context.strokeStyle = `rgb(139 142 255 / ${1 - ring})`
      context.lineWidth = 4
      context.stroke()
    }
    const arrow = new Path2D('M0 0V19L4.5 15L7.5 22L10.5 20.7L7.6 14H13.5Z')
    context.save()
    context.translate(x, y)
    context.scale(1.4, 1.4)
    context.fillStyle = '#fff'
    context.strokeStyle = '#000'
    context.lineWidth = 1.4
    context.fill(arrow)
    context.stroke(arrow)
    context.restore()
  }

  let seconds = 0
  // Encodes what the canvas shows now, so `draw` has to come first.
  async function add(durationS: number): Promise<void> {
    await source.add(seconds, durationS)
    seconds += durationS
  }

  let shown: HTMLImageElement | undefined
  for (const scene of scenes) {
    const picture = await decode(scene.picture)
    const { presses, holdMs } = scene
    const place = ({ x, y }: Spot) => ({ x: x * scale, y: y * scale })
    const pointer = place(scene.pointer)
    const from = scene.from && place(scene.from)
    // The scene's own picture already shows the page under the arrived pointer, so the way there
    // is drawn over the previous one. The first scene has none and skips it.
    if (from && shown) {
      const distance = Math.hypot(pointer.x - from.x, pointer.y - from.y)
      // A way of 720 pixels takes 0.45 + 0.45 = 0.9 s, or 27 steps. The loop draws 26; the arrival
      // belongs to the scene's own picture.
      const steps = Math.round((0.45 + distance / 1600) / FRAME_S)
      for (let step = 1; step < steps; step++) {
        // Eases in and out: 0 at the start, 0.5 halfway, 1 at the end.
        const part = 0.5 - Math.cos((Math.PI * step) / steps) / 2
        const spot = { x: from.x + part * (pointer.x - from.x), y: from.y + part * (pointer.y - from.y) }
        draw(shown, scene, spot, 0)
        await add(FRAME_S)
      }
    }
    if (presses) {
      for (let step = 1; step <= 9; step++) {
        draw(picture, scene, pointer, step / 10)
        await add(FRAME_S)
      }
    }
    draw(picture, scene, pointer, 0)
    // A still picture needs few frames: 2300 ms become two of 1 s and one of about 0.3 s.
    for (let leftS = holdMs / 1000; leftS > 0; leftS -= STILL_FRAME_S) await add(Math.min(leftS, STILL_FRAME_S))
    shown = picture
  }
  await output.finalize()

  const toBase64 = (blob: Blob) =>
    new Promise<string>((resolve) => {
      const reader = new FileReader()
      reader.onload = () => resolve((reader.result as string).split(',')[1]!)
      reader.readAsDataURL(blob)
    })
  const small = Object.assign(document.createElement('canvas'), { width: width / 2, height: height / 2 })
  small.getContext('2d')!.drawImage(canvas, 0, 0, width / 2, height / 2)
  const poster = await new Promise<Blob | null>((resolve) => small.toBlob(resolve, 'image/jpeg', 0.8))
  return { film: await toBase64(new Blob([output.target.buffer!])), poster: await toBase64(poster!), seconds }
}
