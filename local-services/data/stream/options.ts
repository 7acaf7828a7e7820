export const STREAM_OPTIONS = {
  /** A browser opens six connections to one origin, and requests need some too. */
  streamsPerAccount: 4,
  /** This allows four windows with 500 instruments each. */
  instrumentsPerStream: 2000,
  /** Order books, trades and order flow go out for so many instruments of a stream. */
  tradedInstrumentsPerStream: 50,
  /** A series that is further behind is reloaded over HTTP. */
  maxReplayedBars: 1000,
  /** Real time, like the next. How late after its instant a tick may go out. */
  pulseMs: 50,
  heartbeatMs: 10_000,
  /** A client that leaves so much unread is cut off; it resumes from its cursors. */
  maxUnreadBytes: 32 * 2 ** 20,
}
