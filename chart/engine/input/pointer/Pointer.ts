import type { Rect } from '#chart/engine/frames/Surface.ts'

/** In the canvas's CSS px, whatever zooms or turns the page. */
export interface Point {
  x: number
  y: number
}

/** The mouse or a finger. A finger holds no keys. */
export interface Pointer extends Point {
  /** Ctrl or Cmd. */
  command?: boolean
  shift?: boolean
  alt?: boolean
}

export function distance(a: Point, b: Point): number {
  return Math.hypot(a.x - b.x, a.y - b.y)
}

/** Edges included. */
export function contains(rect: Rect, { x, y }: Point): boolean {
  return x >= rect.x && x <= rect.x + rect.width && y >= rect.y && y <= rect.y + rect.height
}
