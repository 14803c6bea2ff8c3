/** Browser tests of the visitor login, the sign-in, the registration and the password recovery. */
import { expect, test } from 'vitest';

import { waitFor } from '../openApp.mts';
import { openAppWithInput, waitForValueIn } from '../openAppWithInput.mts';

test('a user can try the app as a visitor, register with an e-mail address, and replace a forgotten password', async () => {
  const {
    page,
    errors,
    changeResponses,
    getLog,
    saveScreenshot,
    button,
    field,
    tap,
    fill,
    goBack,
    waitForToast,
    getVerificationCode,
    getTapPoint,
    tapAt,
    expectNotExposed,
  } = await openAppWithInput({
    account: null,
    width: 360,
    height: 640,
  });
  const email = 'new-user@home.example';
  /** Only signed-in users and visitors see the tabs. */
  const waitForSignIn = () => page.getByRole('tab', { name: 'Profile' }).waitFor();

  // The app first asks for consent to its legal documents. Checking the box below a document counts as consent, too.
  await page.getByRole('dialog').getByRole('link', { name: 'Privacy policy' }).click();
  await page.getByRole('checkbox').last().click();
  await goBack();
  await tap('Visitor login');
  await waitForSignIn();
  await page.getByRole('tab', { name: 'Profile' }).click();
  await tap('Logout');
  await tap('YES');
  await tap('agree');

  await page.getByRole('link', { name: 'Register' }).click();
  await button('Next').waitFor();
  await page.getByTestId('country').last().click();
  await fill('Search country or region', '44');
  await page.getByRole('button', { name: 'Jersey' }).click();
  await tap('Next');
  await fill('Please enter your mailbox', 'owner');
  await page.keyboard.press('Enter');
  await waitForToast('Please input the correct account');
  await fill('Please enter your mailbox', email);
  await page.keyboard.press('Enter');
  await page.getByText('Verification code sent to:').waitFor();
  await page.keyboard.type('1');
  await page.keyboard.press('Enter');
  await page.keyboard.type('first "one"');
  await page.keyboard.press('Enter');
  await page.keyboard.type('first "one"');
  await saveScreenshot('registration');
  await page.keyboard.press('Enter');
  await waitForToast('The verification code is wrong');
  await fill('Please enter verification code', await getVerificationCode(email));
  // The response is late, so the user taps again and again. This may send only one request, in addition to the one with
  // the wrong code.
  await changeResponses({ path: '/api/user/register', delay: 1000 });
  const registerPoint = await getTapPoint(button('Register'));
  await tapAt([registerPoint, registerPoint, registerPoint, registerPoint], 'finger', 600);
  await waitForSignIn();
  expect((await getLog()).filter(({ path }) => path?.startsWith('/api/user/register?'))).toHaveLength(2);
  await expectNotExposed('first', email);

  await page.getByRole('tab', { name: 'Profile' }).click();
  await page.getByText(email).waitFor();
  await tap('Logout');
  await tap('YES');
  await waitForValueIn(field('phone,account'), email);
  await page.getByText('United Kingdom（+44）').waitFor();

  await page.getByRole('link', { name: 'Forget the password ?' }).click();
  await button('Next').waitFor();
  await page.getByTestId('country').last().click();
  await page.getByRole('button', { name: 'Guernsey' }).click();
  await tap('Next');
  await fill('Please enter your mailbox', 'nobody@home.example');
  await page.keyboard.press('Enter');
  await waitForToast('Account does not exist');
  await fill('Please enter your mailbox', email);
  await page.keyboard.press('Enter');
  await page.getByText('Verification code sent to:').waitFor();
  await fill('Please enter verification code', await getVerificationCode(email));
  await fill('Please input a password ', 'second');
  await fill('Confirm password', 'second');
  await tap('OK');
  await waitForSignIn();
  await expectNotExposed('second');

  // When the login has expired, the app shows the sign-in screen.
  await changeResponses({
    path: '/api/user/getCurUserInfo',
    body: { success: false, errorMsg: ['Please login again'] },
  });
  await page.getByRole('tab', { name: 'Profile' }).click();
  await button('Login').waitFor();
  expect(errors).toEqual([]);
});

test('in Chinese: the login button stays above the keyboard, the language can be changed, and "About us" opens the documents', async () => {
  const { page, errors, getLog, saveScreenshot, button, tap, fill, waitForToast } = await openAppWithInput({
    account: null,
    language: 'zh',
    width: 360,
    height: 640,
  });
  await tap('不同意');
  await tap('游客登录');
  await waitForToast('请勾选页面下方的同意维墨拉克隐私政策');
  await page.getByRole('checkbox').click();
  await saveScreenshot('sign-in');

  // The height that remains above a phone's keyboard.
  await page.setViewportSize({ width: 360, height: 380 });
  await fill('请输入登录账号', '13800138000');
  await page.keyboard.press('Enter');
  await page.keyboard.type('654321');
  await waitFor(async () => {
    const box = await button('登录').boundingBox();
    expect(box!.y + box!.height).toBeLessThan(380);
  });
  await page.keyboard.press('Enter');
  await waitForToast('账号或密码错误');
  await page.setViewportSize({ width: 360, height: 640 });

  const getPageLanguage = () => page.locator('html').getAttribute('lang');
  expect(await getPageLanguage()).toBe('zh-CN');
  await page.getByTestId('language').click();
  await page.getByText('English', { exact: true }).click();
  await button('Login').waitFor();
  await page.getByText('China（+86）').waitFor();
  expect(await getPageLanguage()).toBe('en');
  await page.getByRole('link', { name: 'Register' }).click();
  await page.getByTestId('back').waitFor();
  expect(await page.getByText('注册').count()).toBe(0);
  await page.getByTestId('back').click();
  await fill('Please input your password ', '123456');
  await page.keyboard.press('Enter');
  await page.getByRole('tab', { name: 'Profile' }).waitFor();
  const calls = (await getLog()).filter(({ path }) => path?.startsWith('/api/user/login'));
  expect(calls.map(({ path, token }) => [path, token])).toEqual([
    ['/api/user/login?lang=zh_CN', null],
    ['/api/user/login?lang=en_US', null],
  ]);

  await page.getByRole('tab', { name: 'Profile' }).click();
  await page.getByText('About us').click();
  await page.getByRole('link', { name: '《User agreement》' }).click();
  await page.getByText('欢迎您使用维墨拉克应用！').waitFor();
  await page.keyboard.press('Escape');
  await saveScreenshot('about');
  await page.getByRole('link', { name: '《Privacy policy》' }).waitFor();
  expect(errors).toEqual([]);
});

test.concurrent('the password recovery stays open when a late response for a screen below says that the login has expired', async () => {
  const { page, ...app } = await openAppWithInput();
  const refusal = { success: false, errorMsg: ['Please login again'] };
  await app.changeResponses({ path: '/api/user/getCurUserInfo', delay: 8000, times: 1, body: refusal });
  const lateResponse = page.waitForResponse(/getCurUserInfo/);
  await app.openRoute('ZhuXiaoScreen', {});
  await app.openRoute('SignedOut', {});
  await app.tap('agree');
  await page.getByText('Forget the password ?').click();
  await app.tap('Next');
  await page.getByRole('textbox').last().fill('13800138000');
  await lateResponse;
  await page.waitForTimeout(1000);
  expect(await page.getByTestId('login').count()).toBe(1);
});
