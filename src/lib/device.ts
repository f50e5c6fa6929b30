/** An iPhone or iPad. iPads call themselves Macs, but no Mac has a touch screen. */
export const isAppleDevice = ({
  userAgent,
  platform,
  maxTouchPoints,
}: Pick<Navigator, 'userAgent' | 'platform' | 'maxTouchPoints'>) =>
  /iPhone|iPad|iPod/.test(userAgent) || (platform.startsWith('Mac') && maxTouchPoints > 1)
