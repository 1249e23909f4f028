/**
 * For things that are read again and again: drops an answer when a newer question has been asked.
 */
export type LatestAnswer = {
  to<Answer>(
    question: Promise<Answer>,
    take: (answer: Answer) => void,
    takeTheFailure: (failure: unknown) => void,
  ): void;
  /** Drops the answer that is still to come. */
  forget(): void;
};

export function createLatestAnswer(): LatestAnswer {
  let asked = 0;
  return {
    to(question, take, takeTheFailure) {
      asked += 1;
      const number = asked;
      question.then(
        (answer) => number === asked && take(answer),
        (failure: unknown) => number === asked && takeTheFailure(failure),
      );
    },
    forget: () => void (asked += 1),
  };
}
