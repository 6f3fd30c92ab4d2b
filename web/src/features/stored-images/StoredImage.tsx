import { ConsoleApi } from '../../api/index.ts'
import { Picture, type PictureProps } from '../../ui/files/Picture.tsx'
import { useObjectUrl } from '../../ui/files/use-object-url.ts'
import { useResource } from '../../ui/hooks/use-resource.ts'

interface StoredImageProps extends Omit<PictureProps, 'src' | 'failure'> {
  /** "/uploads/…"; empty when there is no image yet. */
  path: string
  /** Images of a website's design may be larger than others. */
  websiteDesign?: boolean
}

/**
 * An image that only its owner may read, such as the brand's logo: it is fetched with the sign-in,
 * which an `img` can't send. What anyone may see is a plain `Picture`.
 */
export function StoredImage({ path, websiteDesign = false, ...picture }: StoredImageProps) {
  const image = useResource(`${websiteDesign} ${path}`, async (signal) =>
    path ? ConsoleApi.brandAsset(path, { signal, websiteDesign }) : undefined,
  )
  return <Picture {...picture} src={useObjectUrl(image.data)} failure={image.error} />
}
