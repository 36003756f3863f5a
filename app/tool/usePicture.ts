/** A picture that the user has chosen, for previews that draw it. */
import { onScopeDispose, shallowRef, watch } from 'vue'
import { translate } from '../lang'
import { Dialog } from '../lib/dialog'
import { openImage } from '../task/frame/background'

/** Previews need no more pixels than this, and draw fewer of them faster. */
const widest = 720

/** Follows the path. The last picture stays while the next is read, and when that cannot be read. */
export function usePicture(path: () => string | undefined) {
  const picture = shallowRef<ImageBitmap>()
  const show = (next?: ImageBitmap) => {
    picture.value?.close()
    picture.value = next
  }

  watch(
    path,
    async (wanted, _, onCleanup) => {
      let isWanted = true
      onCleanup(() => (isWanted = false))
      if (!wanted) return show()
      const small = await openSmall(wanted).catch(() => Dialog.tipError(translate('error.backgroundImageLoadFailed')))
      if (!small) return
      if (isWanted) show(small)
      else small.close()
    },
    { immediate: true },
  )
  onScopeDispose(() => show())
  return picture
}

async function openSmall(path: string) {
  const image = await openImage(path)
  if (image.width <= widest) return image
  const small = await createImageBitmap(image, { resizeWidth: widest, resizeQuality: 'medium' })
  image.close()
  return small
}
