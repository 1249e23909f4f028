/** What must be tried again for a lost broadcast while the capture resumes it. */

type Written = { carryOnAgain: boolean; checkTheQuestionAgain: boolean };

export type TriedAgainAfterALoss = Readonly<Written>;

export function nothingToTryAgain(): TriedAgainAfterALoss {
  return { carryOnAgain: false, checkTheQuestionAgain: false };
}

export function carryOnAgainLater(lost: Written, isToBe: boolean): void {
  lost.carryOnAgain = isToBe;
}

export function checkTheQuestionAgainLater(lost: Written, isToBe: boolean): void {
  lost.checkTheQuestionAgain = isToBe;
}

export function forgetTheLoss(lost: Written): void {
  Object.assign(lost, nothingToTryAgain());
}
