/** Tells that a part is played faster: a small moving picture in the middle of a darker one. */
import type { VideoProbe } from '../probe'

/** Ends the filters of a picture. `input` is the number of the icon's; it takes a fifth of the shorter side. */
export function underIcon({ width, height }: VideoProbe, input: number, turn = '') {
  const size = width > height ? `-1:${Math.floor(height / 5)}` : `${Math.floor(width / 5)}:-1`
  // `drawbox` would take away more of the colours than of the light.
  const darker = (black: string) => `${black}+(val-${black})*0.8`
  const grey = darker('(minval+maxval)/2')
  const [film, icon] = [`[film${input}]`, `[icon${input}]`]
  return (
    `,lutyuv=y=${darker('minval')}:u=${grey}:v=${grey}${film};[${input}:v]scale=${size}${turn}${icon};` +
    `${film}${icon}overlay=(W-w)/2:(H-h)/2:shortest=1`
  )
}
