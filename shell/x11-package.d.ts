/** The few parts of the X11 client that the desktop uses; the package brings no types. */
declare module 'x11' {
  export const eventMask: Record<string, number>
  export function createClient(
    option: { display?: string },
    done: (error: Error | undefined, display: { client: any; screen: any[] }) => void,
  ): void
}
