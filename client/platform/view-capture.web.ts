/* A page has no picture of itself, so this draws again what a view shows: its background and the drawing in it. */
import type { View } from 'react-native'

export async function captureView(view: View): Promise<string> {
  const element = view as unknown as HTMLElement
  const { width, height } = element.getBoundingClientRect()
  const canvas = document.createElement('canvas')
  canvas.width = width * devicePixelRatio
  canvas.height = height * devicePixelRatio
  const context = canvas.getContext('2d')
  if (!context) throw new Error('This browser draws no pictures.')
  context.scale(devicePixelRatio, devicePixelRatio)
  context.fillStyle = getComputedStyle(element).backgroundColor
  context.fillRect(0, 0, width, height)

  const drawing = element.querySelector('svg')?.cloneNode(true) as SVGElement | undefined
  if (drawing) {
    drawing.setAttribute('width', String(width))
    drawing.setAttribute('height', String(height))
    const image = new Image()
    image.src = `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(drawing))}`
    await image.decode()
    context.drawImage(image, 0, 0, width, height)
  }
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'))
  if (!picture) throw new Error('The picture could not be made.')
  return URL.createObjectURL(picture)
}
