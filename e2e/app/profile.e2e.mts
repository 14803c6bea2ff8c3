/** Browser tests of the profile tab and the account screens that it opens. */
import { expect, test } from 'vitest';

import { type AppOptions, waitFor } from '../openApp.mts';
import { openAppWithInput, waitForValueIn } from '../openAppWithInput.mts';

async function openProfile(options: AppOptions = {}) {
  const app = await openAppWithInput(options);
  const { page, getVerificationCode } = app;
  await page.getByTestId('tab-WoDe').click();
  await page.getByTestId('row-feedback').waitFor();
  return {
    ...app,
    /** Taps on one of the buttons that send a verification code, and returns the code that the account receives. */
    async requestCode(nth: number, account: string) {
      await page.getByTestId('code-button').nth(nth).click();
      await page.getByTestId('waiting').waitFor();
      await page.getByTestId('waiting').waitFor({ state: 'detached' });
      return getVerificationCode(account);
    },
  };
}

test.concurrent('the user can change the password, create a sub-account for two categories, and turn on notices in WeChat', async () => {
  const {
    page,
    url,
    errors,
    changeResponses,
    saveScreenshot,
    changePhone,
    tap,
    fill,
    goBack,
    waitForToast,
    expectNotExposed,
  } = await openProfile();
  await saveScreenshot('profile');
  await page.getByTestId('row-password').click();
  await fill('Please input the old password', 'wrong');
  await fill('Please enter a new password', 'better-one');
  await fill('Confirm new password', 'better-one');
  await saveScreenshot('password');
  await tap('Submit');
  await waitForToast('The old password is wrong');
  // The dialog is still open, with the new password.
  await fill('Please input the old password', '123456');
  await changeResponses({ path: '/api/user/updatePassword', delay: 3000 });
  // The first two presses move the focus to the next field. The third one submits the form.
  for (let presses = 0; presses < 3; presses++) await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Submit', disabled: true }).waitFor();
  await waitForToast('The password has been changed');

  await page.getByTestId('row-subAccount').click();
  await tap('Add sub accounts');
  await fill('Name', 'Greenhouse helper');
  await fill('Account', 'keeper');
  await fill('Password', 'keeper&secret+1');
  await tap('Submit');
  for (const name of ['Home', 'Workshop']) {
    await page.getByRole('checkbox', { name }).click();
    await page.getByRole('checkbox', { name, checked: true }).waitFor();
  }
  await saveScreenshot('sub-account');
  await goBack();
  await page.getByText('Login account: keeper').waitFor();
  await page.getByText('Workshop').last().waitFor();
  await saveScreenshot('sub-accounts');
  await tap('Delete Greenhouse helper');
  await tap('Confirm');
  await page.getByText('Login account: keeper').waitFor({ state: 'detached' });
  await goBack();

  await page.getByTestId('row-wechat').click();
  await saveScreenshot('wechat');
  await tap('Bind WeChat');
  await page.getByText('OpenID：').waitFor();
  await tap('Go to WeChat to follow');
  await changePhone({ background: true });
  await fetch(`${url}/sandbox/follow/+86-13800138000`);
  await changePhone({ background: false });
  await page.getByText('Notification service enabled').waitFor();
  await saveScreenshot('wechat-done');
  await goBack();
  await page.getByTestId('row-wechat').getByText('Already').waitFor();

  // The login has expired, so the sign-in screen opens above the feedback screen. Only the feedback screen may close.
  await changeResponses({ path: '/api/user/createLiuYan', times: 1, body: { success: false, msg: '请重新登录' } });
  await page.getByTestId('row-feedback').click();
  await fill('Your contact information', 'x');
  await fill('Content of feedback', 'x');
  await tap('Commit');
  await page.getByTestId('login').waitFor();
  await page.getByLabel('Content of feedback').waitFor({ state: 'detached' });
  expect(await page.getByTestId('login').isVisible()).toBe(true);
  await expectNotExposed(
    '123456',
    'better-one',
    'keeper&secret+1',
    encodeURIComponent('keeper&secret+1'),
    'sandbox-secret',
  );
  expect(errors).toEqual([]);
});

test.concurrent('the user can send feedback, change the phone number, and sign out', async () => {
  const {
    page,
    url,
    errors,
    changeResponses,
    getLog,
    saveScreenshot,
    tap,
    fill,
    goBack,
    waitForToast,
    requestCode,
    expectNotExposed,
  } = await openProfile();
  await page.getByTestId('row-feedback').click();
  await tap('Commit');
  await waitForToast('Contact information must be filled in');
  await fill('Your contact information', 'a&b=c#d');
  await fill('Content of feedback', '很好! 100% + more?');
  await saveScreenshot('feedback');
  await changeResponses({ path: '/api/user/createLiuYan', body: { success: false, errorMsg: ['Try again later'] } });
  await tap('Commit');
  await waitForToast('Try again later');
  await tap('Commit');
  await waitForToast('Thank you for your message');
  const request = (await getLog()).find(entry => entry.path?.startsWith('/api/user/createLiuYan'));
  expect(Object.fromEntries(new URL(request!.path!, url).searchParams)).toEqual({
    lianXiFangShi: 'a&b=c#d',
    yiJian: '很好! 100% + more?',
  });

  // The feedback screen has closed itself.
  await page.getByTestId('account-settings').click();
  await tap('Change phone number');
  await fill('Please enter the new phone number', '13912345678');
  const codes = [await requestCode(0, '13800138000'), await requestCode(1, '13912345678')];
  await fill('Please enter verification code', codes[0]!, 0);
  await fill('Please enter verification code', codes[1]!, 1);
  await saveScreenshot('change-account');
  await tap('Commit');
  await waitForToast('The account has been changed');
  await page.getByTestId('submit').waitFor({ state: 'detached' });
  await goBack();
  await expectNotExposed(...codes);
  // New shares are now announced on the topic of the new number.
  await waitFor(async () => expect((await getLog()).map(({ topic }) => topic)).toContain('newshare13912345678'));

  await tap('Logout');
  await tap('YES');
  await page.getByTestId('login').waitFor();
  await waitForValueIn(page.getByLabel('phone,account'), '13912345678');
  await page.reload();
  await page.getByTestId('login').waitFor();
  expect(errors).toEqual([]);
});

test.concurrent('in Chinese: the user can change the e-mail address, and delete the account', async () => {
  const { page, errors, getLog, saveScreenshot, tap, fill, goBack, waitForToast, requestCode } = await openProfile({
    account: 'abroad',
    language: 'zh',
  });
  await page.getByTestId('account-settings').click();
  await tap('更换邮箱');
  await fill('请输入新的邮箱地址', 'new-owner@example.com');
  await fill('请输入验证码', await requestCode(0, 'owner@example.com'), 0);
  await fill('请输入验证码', await requestCode(1, 'new-owner@example.com'), 1);
  await saveScreenshot('change-address');
  await tap('提交');
  await waitForToast('账号更换成功');
  await page.getByTestId('submit').waitFor({ state: 'detached' });
  // The topic for new shares contains only the part of the address before its first hyphen.
  await waitFor(async () => expect((await getLog()).map(({ topic }) => topic)).toContain('newsharenew'));
  await tap('更换邮箱');
  await waitForValueIn(page.getByLabel('当前绑定的账号'), 'new-owner@example.com');
  await goBack();

  await tap('注销账号');
  await fill('请输入您要注销的账号', 'owner@example.com');
  await tap('确认');
  await page.getByTestId('alert').getByText('账号输入错误').waitFor();
  await tap('OK');
  await fill('请输入您要注销的账号', 'new-owner@example.com');
  await page.getByRole('checkbox').click();
  await saveScreenshot('cancel');
  // The app treats two taps within 300 ms as one. No user fills in the form that fast.
  await page.waitForTimeout(300);
  await tap('确认');
  await saveScreenshot('cancel-sure');
  await tap('确定');
  await page.getByTestId('alert').getByText('确认删除账号信息吗').waitFor();
  await tap('确定');
  await page.getByTestId('login').waitFor();
  await page.reload();
  await page.getByTestId('login').waitFor();
  await waitForValueIn(page.getByLabel('请输入登录账号'), 'new-owner@example.com');
  expect(errors).toEqual([]);
});
