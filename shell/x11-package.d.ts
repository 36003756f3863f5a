/** The few parts of the X11 client that the desktop uses; the package brings no types. */
declare module 'x11' {
  export const eventMask: Record<string, number>
  export interface X11Display {
    client: any
    screen: any[]
    /** The bits of a window's id that are its own; the others tell by which connection it was made. */
    resource_mask: number
  }
  export function createClient(
    option: { display?: string },
    done: (error: Error | undefined, display: X11Display) => void,
  ): void
}
