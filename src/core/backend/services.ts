import { config } from './config'

// Addresses that open another service with what is to be shared or said there.

/** A text on WhatsApp: to a number, or to whomever the member chooses there. */
export const whatsApp = (text: string, number = '') =>
  `${config().whatsAppUrl || 'https://wa.me/'}${number.replace('+', '')}${text && `?text=${encodeURIComponent(text)}`}`

interface Shared {
  url: string
  /** A few words for it, and all that is said of it with its link. */
  words: string
  whole: string
}

export function servicesFor({ url, words, whole }: Shared) {
  const [link, text, both] = [url, words, whole].map(encodeURIComponent)
  return {
    whatsapp: whatsApp(whole),
    facebook: `https://www.facebook.com/sharer/sharer.php?u=${link}`,
    x: `https://x.com/intent/tweet?text=${text}&url=${link}`,
    telegram: `https://t.me/share/url?url=${link}&text=${text}`,
    threads: `https://www.threads.net/intent/post?text=${both}`,
  }
}
