/**
 * What the application remembers in `config.json`, by name. The user may have edited that file, and pages of others keep
 * settings of their own in it.
 */
export interface Settings {
  lang: string
  /** Empty and "auto" follow the system. */
  darkMode: 'light' | 'dark' | 'auto' | ''
  /** What closing the main window does. Empty asks each time. */
  exitMode: 'exit' | 'hide' | ''
  /** The folder with all that was made. Empty is the one in the data folder. */
  hubRoot: string
  /** That folder and those that came before it. */
  hubRoots: string[]
  /** The guide for new users has been shown. */
  guideWatched: boolean
  updaterCheckAtLaunch: 'yes' | 'no'
  /** 0 takes a free one. */
  httpServerPort: number
  httpServerToken: string
  httpServerLanEnabled: boolean
  /** What older versions had in place of `httpServerLanEnabled`. */
  httpServerPublicEnabled: boolean
  httpServerHost: string
}
