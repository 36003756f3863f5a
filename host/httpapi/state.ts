/** Where the HTTP API listens. */
export const state = {
  running: false,
  port: 0,
  lanEnabled: false,
  lanAddr: '',
  /** What keeps it from listening where it should. */
  obstacle: undefined as NodeJS.ErrnoException | undefined,
}

/** The port may then be another program's, which is told no token. */
export const isKeptOff = () => !state.running && Boolean(state.obstacle)
