/** Words for the test broadcast before a meeting. */

export const TEST_BROADCAST_WORDS = {
  row: 'Test broadcast',
  test: 'Test broadcast',
  testAgain: 'Test again',
  explained: [
    'Sends about 30 seconds of the room to Ondraval, and checks that listeners would hear it. Listeners do not hear the test, and nothing is recorded.',
    'Speak near the microphone while the test is sent.',
  ],
  statusWhileSending: 'Sending a test. Listeners do not hear it, and nothing is recorded.',
  sending: 'Sending the test.',
  checking: 'Ondraval is checking each step to listeners.',
  everyStepWorked: 'Every step to listeners worked.',
} as const;

/** The steps are ticked in this order. */
export const TEST_STEPS_IN_WORDS = {
  received: "Ondraval receives this device's sound",
  carried: 'The sound reaches the feed listeners hear',
  served: 'Listeners would hear it',
} as const;

export const TEST_FAILURES_IN_WORDS = {
  notArriving:
    'Ondraval did not receive the test from this device. Check the network, then test again.',
  refused: 'The broadcast server refused the test. Call support. You can still go live.',
  notConnected:
    'This device could not send the test to the broadcast server. Check the network, then test again.',
  lost: 'This device could not send the test to the broadcast server. Check the network, then test again.',
  notCarried:
    'Ondraval received the test, but it did not reach the feed listeners hear. Call support.',
  notSetUp: 'The test is not set up for this council yet. Call support. You can still go live.',
  noPlaylist: 'The test did not reach the address listeners use. Call support.',
  noSegments: 'The test did not reach the address listeners use. Call support.',
  silent:
    'Listeners would hear almost nothing. Check the microphone, speak during the test, and test again.',
  notNew: 'The address listeners use did not show this test yet. Test again in a minute.',
} as const;

export const TEST_NOT_CHECKED_IN_WORDS = {
  notNow: 'Ondraval could not check the test just now. You can still go live.',
  endedBefore: 'The test ended before Ondraval could check it. Test again.',
  anotherTest: 'Another test for this council is being checked. Try again in a minute.',
  meetingBroadcast:
    "This council's meeting is already being broadcast, so the test was not checked.",
} as const;
