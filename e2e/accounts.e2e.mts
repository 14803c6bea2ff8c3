/** The ways into the app: visitor, sign-in, registration, a forgotten password, and what lies beside them. */
import { expect, test } from 'vitest';

import { type Desk, openDesk, soon } from './desk.mts';

const buttonOf = ({ page }: Desk, name: string) => page.getByRole('button', { name, exact: true });
const fieldOf = ({ page }: Desk, name: string) => page.getByRole('textbox', { name, exact: true });
const codeFor = async ({ url }: Desk, account: string) => {
  const answer = await fetch(`${url}/sandbox/code/${encodeURIComponent(account)}`);
  expect(answer.ok).toBe(true);
  return answer.text();
};
/** Only signed-in users see the tabs. */
const signedIn = ({ page }: Desk) => page.getByRole('tab', { name: /Profile|个人中心/ }).waitFor();

/** Whatever was typed and every token that the app got stays out of the browser's storage, address and console. */
async function keepsSecrets({ page, log, url }: Desk, said: string[], ...secrets: string[]) {
  const tokens = (await log()).map(({ token }) => token).filter(token => token);
  expect(tokens.length).toBeGreaterThan(0);
  const seen = await page.evaluate<string>('JSON.stringify([localStorage, sessionStorage, history.state])');
  for (const secret of [...secrets, ...tokens]) expect(seen + said.join()).not.toContain(secret);
  expect(page.url()).toBe(`${url}/`);
}

test('a new user looks around, registers with an e-mail address, and comes back after forgetting the password', async () => {
  const desk = await openDesk({ account: null, width: 360, height: 640 });
  const { page, errors, answer, picture } = desk;
  const email = 'new-user@home.example';
  const said: string[] = [];
  page.on('console', message => said.push(message.text()));

  // The consent comes first; reading a document to its tick is consent, too.
  await page.getByRole('dialog').getByRole('link', { name: 'Privacy policy' }).click();
  await page.getByRole('checkbox').last().click();
  await page.getByTestId('back').last().click();
  await buttonOf(desk, 'Visitor login').click();
  await signedIn(desk);
  await page.getByRole('tab', { name: 'Profile' }).click();
  await buttonOf(desk, 'Logout').click();
  await page.getByRole('button', { name: 'YES' }).click();
  await page.getByRole('button', { name: 'agree', exact: true }).click();

  await page.getByRole('link', { name: 'Register' }).click();
  await buttonOf(desk, 'Next').waitFor();
  await page.getByTestId('country').last().click();
  await fieldOf(desk, 'Search country or region').fill('44');
  await page.getByRole('button', { name: 'Jersey' }).click();
  await buttonOf(desk, 'Next').click();
  await fieldOf(desk, 'Please enter your mailbox').fill('owner');
  await page.keyboard.press('Enter');
  await page.getByText('Please input the correct account').waitFor();
  await fieldOf(desk, 'Please enter your mailbox').fill(email);
  await page.keyboard.press('Enter');
  await page.getByText('Verification code sent to:').waitFor();
  await page.keyboard.type('1');
  await page.keyboard.press('Enter');
  await page.keyboard.type('first "one"');
  await page.keyboard.press('Enter');
  await page.keyboard.type('first "one"');
  await picture('registration');
  await page.keyboard.press('Enter');
  await page.getByText('The verification code is wrong').waitFor();
  await fieldOf(desk, 'Please enter verification code').fill(await codeFor(desk, email));
  await buttonOf(desk, 'Register').click();
  await signedIn(desk);
  await keepsSecrets(desk, said, 'first', email);

  await page.getByRole('tab', { name: 'Profile' }).click();
  await page.getByText(email).waitFor();
  await buttonOf(desk, 'Logout').click();
  await page.getByRole('button', { name: 'YES' }).click();
  await expect.poll(() => fieldOf(desk, 'phone,account').inputValue()).toBe(email);
  await page.getByText('United Kiongdom（+44）').waitFor();

  await page.getByRole('link', { name: 'Forget the password ?' }).click();
  await buttonOf(desk, 'Next').waitFor();
  await page.getByTestId('country').last().click();
  await page.getByRole('button', { name: 'Guernsey' }).click();
  await buttonOf(desk, 'Next').click();
  await fieldOf(desk, 'Please enter your mailbox').fill('nobody@home.example');
  await page.keyboard.press('Enter');
  await page.getByText('Account does not exist').waitFor();
  await fieldOf(desk, 'Please enter your mailbox').fill(email);
  await page.keyboard.press('Enter');
  await page.getByText('Verification code sent to:').waitFor();
  await fieldOf(desk, 'Please enter verification code').fill(await codeFor(desk, email));
  await fieldOf(desk, 'Please input a password ').fill('second');
  await fieldOf(desk, 'Confirm password').fill('second');
  await buttonOf(desk, 'OK').click();
  await signedIn(desk);
  await keepsSecrets(desk, said, 'second');

  // An expired sign-in leads back to the sign-in screen.
  await answer({ path: '/api/user/getCurUserInfo', body: { success: false, errorMsg: ['Please login again'] } });
  await page.getByRole('tab', { name: 'Profile' }).click();
  await buttonOf(desk, 'Login').waitFor();
  expect(errors).toEqual([]);
});

test('in Chinese: the keyboard leaves room for the button, a refusal speaks, and the maker is introduced', async () => {
  const desk = await openDesk({ account: null, language: 'zh', width: 360, height: 640 });
  const { page, errors, log, picture } = desk;
  await page.getByRole('button', { name: '不同意' }).click();
  await buttonOf(desk, '游客登录').click();
  await page.getByText('请勾选页面下方的同意维墨拉克隐私政策').waitFor();
  await page.getByRole('checkbox').click();
  await picture('sign-in');

  // What a phone's keyboard leaves.
  await page.setViewportSize({ width: 360, height: 380 });
  await fieldOf(desk, '请输入登录账号').fill('13800138000');
  await page.keyboard.press('Enter');
  await page.keyboard.type('654321');
  await soon(async () => {
    const box = await buttonOf(desk, '登录').boundingBox();
    expect(box!.y + box!.height).toBeLessThan(380);
  });
  await page.keyboard.press('Enter');
  await page.getByText('账号或密码错误').waitFor();
  await page.setViewportSize({ width: 360, height: 640 });

  await page.getByTestId('language').click();
  await page.getByText('English', { exact: true }).click();
  await buttonOf(desk, 'Login').waitFor();
  await page.getByText('China（+86）').waitFor();
  await fieldOf(desk, 'Please input your password ').fill('123456');
  await page.keyboard.press('Enter');
  await signedIn(desk);
  const calls = (await log()).filter(({ path }) => path?.startsWith('/api/user/login'));
  expect(calls.map(({ path, token }) => [path, token])).toEqual([
    ['/api/user/login?lang=zh_CN', null],
    ['/api/user/login?lang=en_US', null],
  ]);

  await page.getByRole('tab', { name: 'Profile' }).click();
  await page.getByText('About us').click();
  await page.getByRole('link', { name: '《User agreement》' }).click();
  await page.getByText('欢迎您使用维墨拉克应用！').waitFor();
  await page.keyboard.press('Escape');
  await picture('about');
  await page.getByRole('link', { name: '《Privacy policy》' }).waitFor();
  expect(errors).toEqual([]);
});
