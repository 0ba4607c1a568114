import { Download, Library, Search } from "lucide-react";
import { type FormEvent, type ReactNode, useId, useState } from "react";
import type { PageText } from "./online-panel";

interface LoadersProps {
  text: PageText;
  disabled: boolean;
  hasUser: boolean;
  sought: string | undefined;
  onCollection(): void;
  onRelease(release: string): void;
  onSearch(query: string): void;
}

/** The three ways to a release. */
export function Loaders({
  text,
  disabled,
  hasUser,
  sought,
  onCollection,
  onRelease,
  onSearch,
}: LoadersProps) {
  return (
    <div className="card discogs-loaders">
      <button type="button" data-field-id1988="3967" disabled={disabled || !hasUser} onClick={onCollection}>
        <Library aria-hidden />
        {text("collection")}
      </button>
      <Loader name="discogs-release" label={text("releaseLabel")} disabled={disabled} onSubmit={onRelease}>
        <Download aria-hidden />
        {text("loadRelease")}
      </Loader>
      <Loader
        name="discogs-query"
        label={text("query")}
        longest={500}
        initial={sought}
        disabled={disabled}
        onSubmit={onSearch}
      >
        <Search aria-hidden />
        {text("find")}
      </Loader>
    </div>
  );
}

interface LoaderProps {
  name: string;
  label: string;
  longest?: number;
  initial?: string | undefined;
  disabled: boolean;
  onSubmit(value: string): void;
  children: ReactNode;
}

function Loader({ name, label, longest, initial = "", disabled, onSubmit, children }: LoaderProps) {
  const [value, setValue] = useState(initial);
  const id = useId();
  function submit(event: FormEvent): void {
    event.preventDefault();
    onSubmit(value);
  }
  return (
    <form onSubmit={submit}>
      <label data-field-id1988="3968" data-field-key1988={name} htmlFor={id}>
        {label}
      </label>
      <input
        data-field-id1988="3969"
        data-field-key1988={name}
        id={id}
        name={name}
        value={value}
        maxLength={longest}
        disabled={disabled}
        onChange={(event) => setValue(event.target.value)}
      />
      <button
        type="submit"
        data-field-id1988="3970"
        data-field-key1988={name}
        disabled={disabled || value.trim() === ""}
      >
        {children}
      </button>
    </form>
  );
}
