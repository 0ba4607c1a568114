import { Component, type ReactNode } from "react";
import { useUnaskedClose } from "./unasked-close";

/** The outermost guard of the interface: a failure while a screen is drawn gives a plain page, not an empty window. */
export class ViewErrorBoundary extends Component<
  { children: ReactNode },
  { failed: boolean; message: string }
> {
  override state = { failed: false, message: "" };

  static getDerivedStateFromError(error: unknown) {
    return { failed: true, message: error instanceof Error ? error.message : String(error) };
  }

  override render() {
    return this.state.failed ? <FailedView message={this.state.message} /> : this.props.children;
  }
}

/** Speaks German only, since what failed may be the texts. */
function FailedView({ message }: { message: string }) {
  useUnaskedClose();
  return (
    <main className="page">
      <h1>Klangfach</h1>
      <p>Die Ansicht konnte nicht geöffnet werden. Deine gespeicherten Daten bleiben erhalten.</p>
      <pre className="notice danger">{message}</pre>
      <div>
        <button type="button" className="primary" data-field-id1988="3887" onClick={() => location.reload()}>
          Erneut öffnen
        </button>
      </div>
    </main>
  );
}
