/** What a window's page and the shell send each other, as the text of a list. The first item says what it is. */

export type PageMessage =
  /** The document's link is ready. */
  | ['hello']
  | ['request', id: number, channel: string, args: unknown[]]
  | ['message', channel: string, args: unknown[]]
  /** The page wanted to go to this address, and its link has held it back. */
  | ['link', url: string]
  | ['focus', hasFocus: boolean]
  | ['resize']
  /** What the page answers to `close`. While it is asking, the user has to see the window. */
  | ['close', answer: 'taken' | 'asking' | 'free' | 'refused']

export type ShellMessage =
  | ['reply', id: number, value: unknown]
  | ['failure', id: number, reason: string]
  | ['pushes', pushes: [channel: string, args: unknown[]][]]
  /** The user wants to close the window. */
  | ['close']
  /** The user wants to reload the page. */
  | ['reload']

/** The function by which a page's link sends a text to the shell. The link removes it before the page's scripts run. */
export const SEND_BINDING = 'kestruneSendToShell'

/** The key under which the link leaves its receiver for the shell. */
export const RECEIVER_KEY = 'kestrune.receiveFromShell'
