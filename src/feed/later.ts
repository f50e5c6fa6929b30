export const openPostShare = (_id: string, _control: HTMLElement) => {}
