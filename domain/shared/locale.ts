/** What a phone's engine may lack or do in its own way stands here, once. */

/** Made when something is first sorted: a browser takes a while to load an alphabet, and the first screen sorts nothing. */
function collatorWith(options?: Intl.CollatorOptions): Pick<Intl.Collator, 'compare'> {
  let compare: Intl.Collator['compare'] | undefined
  return {
    compare: (one, other) => {
      compare ??= new Intl.Collator('en-AU', options).compare
      return compare(one, other)
    },
  }
}

/** Texts as people expect them in a list: by the alphabet, case and accents only to break ties. "PO-10" comes before "PO-2". */
export const collator = collatorWith()

/** The same with numbers by value: "PO-2" comes before "PO-10". */
export const numberedCollator = collatorWith({ numeric: true })

const formats = new Map<string, Intl.NumberFormat>()

/** A number with thousands separators, as Australians write it. */
export function formatNumber(value: number, minimumDecimals = 0, maximumDecimals = minimumDecimals): string {
  const key = `${minimumDecimals}:${maximumDecimals}`
  let format = formats.get(key)
  if (!format) {
    format = new Intl.NumberFormat('en-AU', {
      minimumFractionDigits: minimumDecimals,
      maximumFractionDigits: maximumDecimals,
    })
    formats.set(key, format)
  }
  return format.format(value)
}
