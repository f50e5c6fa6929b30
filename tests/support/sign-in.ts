import type { Page } from '@playwright/test'
import * as OTPAuth from 'otpauth'
import { expect, type JourneyTown } from './town.ts'

// The way in that every member takes: a code by e-mail.

export async function askForCode(page: Page, email: string): Promise<void> {
  await page.getByLabel('Email', { exact: true }).fill(email)
  await page.getByRole('button', { name: 'Email me a sign-in link' }).click()
  await expect(page.getByLabel('Sign-in code from the email')).toBeFocused()
}

export async function codeFor(town: JourneyTown, email: string): Promise<string> {
  const mail = (await town.outbox()).find((one) => one.to === email)
  return /\b\d{6}\b/.exec(mail?.text ?? '')?.[0] ?? ''
}

/** The member sets an authenticator app up, as the page asks at this button. */
export async function setUpTwoSteps(page: Page, button = 'Set up two-step login'): Promise<void> {
  await page.getByRole('button', { name: button, exact: true }).click()
  const secret = await page.locator('.steps code').innerText()
  await page.getByLabel(/6-digit code/).fill(new OTPAuth.TOTP({ secret }).generate())
  await page.getByRole('button', { name: 'Confirm', exact: true }).click()
}

/** The member signs out of this browser where nobody sees it. */
export async function signOutInAnotherTab(page: Page): Promise<void> {
  const tab = await page.context().newPage()
  await tab.goto('/')
  await tab.waitForFunction(() => window.TavroCommunity.isRegistered())
  await tab.evaluate(() => document.querySelector<HTMLElement>('[data-action="sign-out"]')!.click())
}
