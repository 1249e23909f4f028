import { EventEmitter } from 'node:events';
import { expect, onTestFinished, test } from 'vitest';
import { lineToTheMainProcess } from './childProcess.ts';

test("a utility process speaks through the runtime's own port", () => {
  const posted: unknown[] = [];
  const port = new EventEmitter();
  const postMessage = (message: unknown) => void posted.push(message);
  Object.assign(process, { parentPort: Object.assign(port, { postMessage }) });
  onTestFinished(() => void Reflect.deleteProperty(process, 'parentPort'));

  const line = lineToTheMainProcess();
  line.onMessage((message) => void posted.push(message));
  line.post({ kind: 'showTheWindow' });
  port.emit('message', { data: 'heard' });
  expect(posted).toEqual([{ kind: 'showTheWindow' }, 'heard']);
});
