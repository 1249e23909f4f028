/** For a store that reads now and again: an answer whose question has been overtaken is dropped. */
export type LatestAnswer = {
  to<Answer>(
    question: Promise<Answer>,
    take: (answer: Answer) => void,
    takeTheFailure: (failure: unknown) => void,
  ): void;
  /** Nobody waits for the answer any more. */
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
