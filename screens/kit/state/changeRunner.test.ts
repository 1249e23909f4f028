import { setImmediate as settle } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { createChangeRunner } from './changeRunner.ts';

const inWords = (failure: unknown, change: string) => `${change}: ${String(failure)}`;

function newRunner() {
  const over = Promise.withResolvers<void>();
  const afterEach = vi.fn(() => over.promise);
  const runner = createChangeRunner({ inWords, afterEach });
  return { afterEach, over, runner };
}

test('changes run one at a time, and each is counted before its `afterEach` begins', async () => {
  const { runner, over } = newRunner();
  const seen: unknown[] = [];
  runner.run(
    'save',
    () => Promise.resolve('Saved.'),
    () => seen.push(runner.state().done),
  );
  runner.run('delete', () => Promise.resolve(void seen.push('deleted')));
  expect(runner.state().working).toBe('save');
  await settle();
  const outcome = { change: 'save', text: 'Saved.', isRefusal: false };
  expect([seen, runner.state()]).toEqual([[1], { working: 'save', outcome, done: 1 }]);
  over.resolve();
  await settle();
  expect(runner.state().working).toBeNull();
});

test('a change that fails says so beside its own button, until another is asked for', async () => {
  const { afterEach, over, runner } = newRunner();
  over.resolve();
  runner.run('save', () => Promise.reject('refused'));
  await settle();
  const outcome = { change: 'save', text: 'save: refused', isRefusal: true };
  expect(runner.state()).toEqual({ working: null, outcome, done: 0 });
  expect(afterEach).toHaveBeenCalledWith('refused', 'save');
  runner.run('delete', () => Promise.resolve());
  expect(runner.state().outcome).toBeNull();
});

test('the outcome of a change is dropped once the screen is gone', async () => {
  const { afterEach, runner } = newRunner();
  const change = vi.fn(() => Promise.resolve());
  const then = vi.fn();
  runner.run('save', change, then);
  runner.end();
  await settle();
  expect(change).toHaveBeenCalledOnce();
  expect([then.mock.calls, afterEach.mock.calls]).toEqual([[], []]);
});
